import { z } from 'zod'
import { createInitialRecord, initially } from './initial-values'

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

const ShortcutsSchema = z.object({
  /** Shows or hides the window, from anywhere. */
  quickToggle: initially(z.enum(TOGGLE_WINDOW_SHORTCUTS), 'Alt+`'),
  inputBoxFocus: initially(z.string(), 'mod+i'),
  inputBoxWebBrowsingMode: initially(z.string(), 'mod+e'),
  newChat: initially(z.string(), 'mod+n'),
  newPictureChat: initially(z.string(), ''),
  sessionListNavNext: initially(z.string(), 'mod+tab'),
  sessionListNavPrev: initially(z.string(), 'mod+shift+tab'),
  /** The modifier of the digits 1 to 9. */
  sessionListNavTargetIndex: initially(z.string(), 'mod'),
  /** Starts a new thread in the current chat. */
  messageListRefreshContext: z.string().default(NEW_THREAD_SHORTCUT),
  dialogOpenSearch: initially(z.string(), 'mod+k'),
  optionNavUp: initially(z.string(), 'up'),
  optionNavDown: initially(z.string(), 'down'),
  optionSelect: initially(z.string(), 'enter'),
  inputBoxSendMessage: initially(z.enum(SEND_MESSAGE_SHORTCUTS), 'Enter'),
  inputBoxSendMessageWithoutResponse: initially(z.enum(SEND_MESSAGE_SHORTCUTS), 'Ctrl+Enter'),
})

/** Key combinations; "mod" is Command on macOS and Control elsewhere. */
export const ShortcutSettingSchema = z.preprocess(moveNewThreadShortcut, ShortcutsSchema)
export type ShortcutSetting = z.infer<typeof ShortcutSettingSchema>

export function createDefaultShortcuts(): ShortcutSetting {
  return createInitialRecord(ShortcutsSchema)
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
