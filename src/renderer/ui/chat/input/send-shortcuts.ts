/*
 * Tells whether a key press is the shortcut chosen for sending, which takes Enter and the right
 * modifiers.
 */
import type { SendMessageShortcut } from '../../../../shared/settings/shortcuts'

type KeyPress = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey' | 'altKey' | 'metaKey'>

export function isSendShortcutPressed(press: KeyPress, shortcut: SendMessageShortcut): boolean {
  const { key, shiftKey, ctrlKey, altKey, metaKey } = press
  if (key !== 'Enter') return false
  // Only plain Enter rules out all four modifiers. The others look at fewer, so Ctrl+Alt+Enter
  // also passes for "Ctrl+Enter".
  switch (shortcut) {
    case '':
      return false
    case 'Enter':
      return !shiftKey && !ctrlKey && !altKey && !metaKey
    case 'CommandOrControl+Enter':
      return (ctrlKey || metaKey) && !shiftKey
    case 'Ctrl+Enter':
      return ctrlKey && !shiftKey
    case 'Command+Enter':
      return metaKey
    case 'Shift+Enter':
      return shiftKey
    case 'Ctrl+Shift+Enter':
      return ctrlKey && shiftKey
  }
}
