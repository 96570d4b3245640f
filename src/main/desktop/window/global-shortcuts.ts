import type { ToggleKeyState } from '../../../shared/application/requests'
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
  private registering: Promise<unknown> = Promise.resolve()

  constructor(
    private readonly parts: {
      shell: Shell
      allowed: boolean
      /** The stored record, for when none is given. */
      getShortcuts(): Shortcuts
      toggle(): void
    },
  ) {}

  /** Takes the place of the key before. One after the other, or an earlier one could stay beside the latest. */
  registerShortcuts(shortcuts?: Shortcuts | null): Promise<ToggleKeyState> {
    const registered = this.registering.then(() => this.register(shortcuts))
    this.registering = registered.catch(() => {})
    return registered
  }

  private async register(shortcuts: Shortcuts | null | undefined): Promise<ToggleKeyState> {
    const { shell, allowed, getShortcuts, toggle } = this.parts
    if (!allowed) return 'off'
    this.unregisterShortcuts()
    const { quickToggle = createDefaultShortcuts().quickToggle } = shortcuts ?? getShortcuts()
    const accelerator = normalizeShortcut(quickToggle)
    if (!isValidShortcut(accelerator)) return 'off'
    const state = await shell.registerShortcut(accelerator, toggle).catch(error => {
      log.error('The display was asked for a key and failed:', error)
      return 'no keys' as const
    })
    if (state !== 'works')
      log.warn(`The key that shows the window, ${accelerator}, doesn't reach the program: ${state}`)
    return state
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
