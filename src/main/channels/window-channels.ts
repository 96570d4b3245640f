import { log } from '../logging/logger'
import type { Service, ServiceParts } from '../startup/services'

export function createWindowService({ handle, shell }: ServiceParts): Service {
  handle('window:minimize', window => window.setMode('minimized'))
  handle('window:maximize', window => window.setMode('maximized'))
  handle('window:unmaximize', window => window.setMode('normal'))
  handle('window:is-maximized', window => window.mode === 'maximized')
  handle('window:is-focused', window => window.focused)
  // Answers at once: the window waits for its page before it closes.
  handle('window:close', window => {
    window.close().catch(error => log.error('Failed to close the window:', error))
  })

  handle('isFullscreen', window => window.mode === 'fullscreen')
  handle('setFullscreen', async (window, on) => {
    if (on) await window.setMode('fullscreen')
    else if (window.mode === 'fullscreen') await window.setMode('normal')
  })
  // The window has no title bar of the system's whose colours could change.
  handle('switch-theme', () => {})

  handle('dialog:openDirectory', async () => {
    const path = await shell.chooseDirectory('Select Working Directory')
    return path ? { canceled: false, path } : { canceled: true }
  })
  return { name: 'Window' }
}
