import { getOS } from '../../../platform/desktop/operating-system'

type System = ReturnType<typeof getOS>

/** What a key is called where it isn't called the same everywhere. */
const NAMES: Readonly<Record<string, string | (Partial<Record<System, string>> & { others?: string })>> = {
  ctrl: 'Ctrl',
  mod: { Mac: '⌘', others: 'Ctrl' },
  command: { Mac: '⌘', Linux: 'Super', others: 'Ctrl' },
  meta: { Windows: 'Win', Mac: '⌘', Linux: 'Super' },
  option: { Mac: '⌥', others: 'Alt' },
  alt: { Mac: '⌥', others: 'Alt' },
  shift: 'Shift',
  enter: '⏎',
  tab: { Mac: '⇥', others: 'Tab' },
  up: '↑',
  down: '↓',
  left: '←',
  right: '→',
}

/** The name of one key on this computer. */
export function formatKey(key: string, system: System = getOS()): string {
  const names = NAMES[key.toLowerCase()]
  if (typeof names === 'string') return names
  return names?.[system] ?? names?.others ?? (key.length === 1 ? key.toUpperCase() : key)
}
