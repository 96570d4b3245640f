import type { Bridge } from '../../../bridge/bridge'

/** The program's window, its theme and the system's dialogs. */
export const windowPlatform = (ipc: Bridge) => ({
  shouldUseDarkColors: () => ipc.invoke('shouldUseDarkColors'),
  switchTheme: (theme: string) => ipc.invoke('switch-theme', theme),
  onSystemThemeChange: (callback: () => void) => ipc.onSystemThemeChange(() => callback()),

  minimize: () => ipc.invoke('window:minimize'),
  maximize: () => ipc.invoke('window:maximize'),
  unmaximize: () => ipc.invoke('window:unmaximize'),
  closeWindow: () => ipc.invoke('window:close'),
  isMaximized: () => ipc.invoke('window:is-maximized'),
  isWindowFocused: () => ipc.invoke('window:is-focused'),
  isFullscreen: () => ipc.invoke('isFullscreen'),
  setFullscreen: (on: boolean) => ipc.invoke('setFullscreen', on),
  onMaximizedChange: (callback: (maximized: boolean) => void) =>
    ipc.onWindowMaximizedChanged((_event, maximized) => callback(maximized)),
  onFileSaved: ipc.onFileSaved,
  onWindowShow: (callback: () => void) => ipc.onWindowShow(() => callback()),
  onWindowFocused: (callback: () => void) => ipc.onWindowFocused(() => callback()),
  /** Routes that links from outside lead to. A new callback takes the place of the old one. */
  onNavigate: ipc.onNavigate,

  openDirectoryDialog: () => ipc.invoke('dialog:openDirectory'),
  /** For the time before many chats change at once: on a disk that gets full, the browser may lose all of them. */
  copyStorage: () => ipc.invoke('storage:copy'),
  reportLostDrafts: () => ipc.invoke('storage:made-anew', 'drafts'),
  /** What became of a damaged database since the program started. */
  getMendedStorage: () => ipc.invoke('storage:mended'),
})
