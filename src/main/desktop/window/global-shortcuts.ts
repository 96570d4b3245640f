import { createDefaultShortcuts } from '../../../shared/settings/shortcuts'
import { getLogger } from '../../logging/logger'
import type { Shell } from '../shell/shell'

const log = getLogger('shortcuts')
const MODIFIERS = ['mod', 'command', 'cmd', 'control', 'ctrl', 'commandorcontrol', 'option', 'alt', 'shift', 'super']
const SYSTEM_NAMES: Record<string, string> = { mod: 'CommandOrControl', option: 'Alt', backquote: '`' }

export interface Shortcuts {
  quickToggle?: string
}

/** The one key that works while other programs have the focus: it shows or hides the window. */
export class GlobalShortcuts {
  constructor(
    private readonly parts: {
      shell: Shell
      allowed: boolean
      /** The stored record, for when none is given. */
      getShortcuts(): Shortcuts
      toggle(): void
    },
  ) {}

  async registerShortcuts(shortcuts?: Shortcuts | null): Promise<void> {
    const { shell, allowed, getShortcuts, toggle } = this.parts
    if (!allowed) return
    const { quickToggle = createDefaultShortcuts().quickToggle } = shortcuts ?? getShortcuts()
    const accelerator = normalizeShortcut(quickToggle)
    if (!isValidShortcut(accelerator)) return
    try {
      await shell.registerShortcut(accelerator, toggle)
    } catch (error) {
      log.error('Failed to register shortcut [windowQuickToggle]:', error)
    }
  }

  unregisterShortcuts(): void {
    if (this.parts.allowed) this.parts.shell.unregisterShortcuts()
  }
}

export function normalizeShortcut(shortcut: string): string {
  return shortcut
    .split('+')
    .map(part => SYSTEM_NAMES[part] ?? part)
    .join('+')
}

/** Modifiers alone are no shortcut. */
export function isValidShortcut(shortcut: string): boolean {
  return shortcut !== '' && shortcut.split('+').some(part => !MODIFIERS.includes(part.trim().toLowerCase()))
}
