import type { Bridge } from '../../../bridge/bridge'

/** New versions of the program. */
export const updaterPlatform = (ipc: Bridge) => ({
  hasUpdater: () => ipc.invoke('hasUpdater'),
  checkForUpdate: () => ipc.invoke('updater:check'),
  installUpdate: () => ipc.invoke('install-update'),
  onUpdaterChecking: ipc.onUpdaterChecking,
  onUpdaterAvailable: ipc.onUpdaterAvailable,
  onUpdaterNotAvailable: ipc.onUpdaterNotAvailable,
  onUpdaterProgress: ipc.onUpdaterProgress,
  onUpdaterDownloaded: ipc.onUpdaterDownloaded,
  onUpdaterError: ipc.onUpdaterError,
})
