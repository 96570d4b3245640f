import { getLogger } from '../../logging/logger'
import type { Shell, Tray } from '../shell/shell'
import { labelsFor } from './menu-labels'

const log = getLogger('tray')

export class TrayIcon {
  private tray: Tray | null = null

  constructor(
    private readonly parts: {
      shell: Shell
      allowed: boolean
      /** The picture's file. */
      icon: string
      /** The key that does the same as a click on "Show/Hide". */
      getToggleKey(): string
      toggle(): void
      quit(): void
    },
  ) {}

  async ensureTray(): Promise<void> {
    if (!this.parts.allowed) return
    if (this.tray) {
      log.info('tray: already exists')
      return
    }
    try {
      this.tray = await this.createTray()
      log.info('tray: created')
    } catch (error) {
      log.error('tray: failed to create', error)
    }
  }

  /** False where people have no icon to end the program with. */
  async isShown(): Promise<boolean> {
    return (await this.tray?.isShown()) ?? false
  }

  destroyTray(): void {
    if (!this.tray) {
      log.info('tray: skip destroy because it does not exist')
      return
    }
    try {
      this.tray.destroy()
      this.tray = null
      log.info('tray: destroyed')
    } catch (error) {
      log.error('tray: failed to destroy', error)
    }
  }

  private createTray(): Promise<Tray> {
    const { shell, icon, getToggleKey, toggle, quit } = this.parts
    const label = labelsFor(shell.locale)
    return shell.createTray({
      icon,
      tooltip: 'Parlane',
      menu: [
        { label: label('Show/Hide'), key: getToggleKey(), run: toggle },
        // Command is a key of macOS alone.
        { label: label('Exit'), key: process.platform === 'darwin' ? 'Command+Q' : undefined, run: quit },
      ],
      doubleClick: toggle,
    })
  }
}
