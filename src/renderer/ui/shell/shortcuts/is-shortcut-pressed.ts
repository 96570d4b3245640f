import { getOS } from '../../../platform/desktop/operating-system'

type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>

/**
 * Whether exactly these keys are held: "mod+shift+n" is no "mod+n". "mod" is Command on macOS and Control elsewhere. An
 * empty shortcut is never pressed.
 */
export function isShortcutPressed(event: KeyPress, shortcut: string, isMac = getOS() === 'Mac'): boolean {
  const names = shortcut.toLowerCase().split('+')
  const key = names.pop()
  const asked = (...modifiers: string[]) => modifiers.some(modifier => names.includes(modifier))
  return (
    Boolean(key) &&
    pressedKey(event) === key &&
    event.ctrlKey === (asked('ctrl', 'control') || (!isMac && asked('mod'))) &&
    event.metaKey === (asked('meta', 'command') || (isMac && asked('mod'))) &&
    event.altKey === asked('alt', 'option') &&
    event.shiftKey === asked('shift')
  )
}

/** By what the key says, or, where that is no Latin letter, by where it lies: Ctrl+K arrives as "л" from a Russian keyboard. */
function pressedKey({ key, code }: KeyPress): string {
  const digit = code.match(/^Digit(\d)$/)?.[1]
  if (digit) return digit
  const isForeign = key.length === 1 && key > '\x7f'
  if (isForeign && code === 'Comma') return ','
  return ((isForeign && code.match(/^Key([A-Z])$/)?.[1]) || key).toLowerCase()
}
