/*
 * Lets the page control and query the window that it is shown in, and choose a folder. Each window
 * answer acts on the window it is handed, while the folder dialog belongs to the shell.
 */
import type { Service, ServiceParts } from '../door/services'

export function createWindowService({ shell }: ServiceParts): Service {
  return {
    name: 'Window',
    answers: {
      'window:minimize': window => window.setMode('minimized'),
      'window:maximize': window => window.setMode('maximized'),
      'window:unmaximize': window => window.setMode('normal'),
      'window:is-maximized': window => window.mode === 'maximized',
      'window:is-focused': window => window.focused,

      isFullscreen: window => window.mode === 'fullscreen',
      // Leaving full screen changes only a window that is in it; a maximized one would otherwise
      // shrink to normal.
      setFullscreen: async (window, on) => {
        if (on) await window.setMode('fullscreen')
        else if (window.mode === 'fullscreen') await window.setMode('normal')
      },
      // The window has no title bar of the system's whose colours could change.
      'switch-theme': () => {},

      'dialog:openDirectory': async () => {
        // No path means that nothing was chosen.
        const path = await shell.chooseDirectory('Select Working Directory')
        return path ? { canceled: false, path } : { canceled: true }
      },
    },
  }
}
