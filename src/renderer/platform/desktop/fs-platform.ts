import type { Bridge } from '../../../bridge/bridge'

/** The files of this machine. */
export const fsPlatform = (ipc: Bridge) => ({
  readWorkspaceInstructions: (directories: readonly string[]) =>
    ipc.invoke('workspace:read-instructions', [...directories]),
})
