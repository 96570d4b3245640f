import { log } from '../logging/logger'
import type { Shell } from '../shell/shell'

export function answerWindowChannels({ shell }: { shell: Shell }): void {
  shell.handle('window:minimize', window => window.setMode('minimized'))
  shell.handle('window:maximize', window => window.setMode('maximized'))
  shell.handle('window:unmaximize', window => window.setMode('normal'))
  shell.handle('window:is-maximized', window => window.mode === 'maximized')
  shell.handle('window:is-focused', window => window.focused)
  // Answers at once: the window waits for its page before it closes.
  shell.handle('window:close', window => {
    window.close().catch(error => log.error('Failed to close the window:', error))
  })

  shell.handle('isFullscreen', window => window.mode === 'fullscreen')
  shell.handle('setFullscreen', async (window, on) => {
    if (on) await window.setMode('fullscreen')
    else if (window.mode === 'fullscreen') await window.setMode('normal')
  })
  // The window has no title bar of the system's whose colours could change.
  shell.handle('switch-theme', () => {})

  shell.handle('dialog:openDirectory', async () => {
    const path = await shell.chooseDirectory('Select Working Directory')
    return path ? { canceled: false, path } : { canceled: true }
  })
}
