import { z } from 'zod'

export const TOGGLE_WINDOW_SHORTCUTS = ['', 'Alt+`', 'Alt+Space', 'Ctrl+Alt+Space', 'Ctrl+Space'] as const
export const SEND_MESSAGE_SHORTCUTS = [
  '',
  'Enter',
  'Ctrl+Enter',
  'Command+Enter',
  'Shift+Enter',
  'Ctrl+Shift+Enter',
  'CommandOrControl+Enter',
] as const
export type SendMessageShortcut = (typeof SEND_MESSAGE_SHORTCUTS)[number]

const NEW_THREAD_SHORTCUT = 'mod+shift+n'

/** Key combinations; "mod" is Command on macOS and Control elsewhere. */
export const ShortcutSettingSchema = z.preprocess(
  moveNewThreadShortcut,
  z.object({
    /** Shows or hides the window, from anywhere. */
    quickToggle: z.enum(TOGGLE_WINDOW_SHORTCUTS),
    inputBoxFocus: z.string(),
    inputBoxWebBrowsingMode: z.string(),
    newChat: z.string(),
    newPictureChat: z.string(),
    sessionListNavNext: z.string(),
    sessionListNavPrev: z.string(),
    /** The modifier of the digits 1 to 9. */
    sessionListNavTargetIndex: z.string(),
    /** Starts a new thread in the current chat. */
    messageListRefreshContext: z.string().default(NEW_THREAD_SHORTCUT),
    dialogOpenSearch: z.string(),
    optionNavUp: z.string(),
    optionNavDown: z.string(),
    optionSelect: z.string(),
    inputBoxSendMessage: z.enum(SEND_MESSAGE_SHORTCUTS),
    inputBoxSendMessageWithoutResponse: z.enum(SEND_MESSAGE_SHORTCUTS),
  }),
)
export type ShortcutSetting = z.infer<typeof ShortcutSettingSchema>

export function createDefaultShortcuts(): ShortcutSetting {
  return {
    quickToggle: 'Alt+`',
    inputBoxFocus: 'mod+i',
    inputBoxWebBrowsingMode: 'mod+e',
    newChat: 'mod+n',
    newPictureChat: '',
    sessionListNavNext: 'mod+tab',
    sessionListNavPrev: 'mod+shift+tab',
    sessionListNavTargetIndex: 'mod',
    messageListRefreshContext: NEW_THREAD_SHORTCUT,
    dialogOpenSearch: 'mod+k',
    optionNavUp: 'up',
    optionNavDown: 'down',
    optionSelect: 'enter',
    inputBoxSendMessage: 'Enter',
    inputBoxSendMessageWithoutResponse: 'Ctrl+Enter',
  }
}

/** New threads once had "mod+r", and their present combination opened a new picture chat. */
function moveNewThreadShortcut(stored: unknown): unknown {
  if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return stored
  const moved: Record<string, unknown> = { ...stored }
  if (moved.messageListRefreshContext === undefined || moved.messageListRefreshContext === 'mod+r') {
    moved.messageListRefreshContext = NEW_THREAD_SHORTCUT
  }
  if (moved.newPictureChat === NEW_THREAD_SHORTCUT) moved.newPictureChat = ''
  return moved
}
