import { getParlaneQaRuntime } from '../environment/qa-run-mode'

const QUIT_FOR_INSTALL_ARGUMENT = '--quit-for-install'

/** What this run does and leaves out; a QA run stays apart from the desktop, so that several can run side by side. */
export interface MainRuntimePolicy {
  createTray: boolean
  isQa: boolean
  qaTaskId: string | null
  registerGlobalShortcuts: boolean
  registerProtocolClient: false
  requestSingleInstanceLock: boolean
  startAppUpdater: false
}

export function getMainRuntimePolicy(environment: Record<string, string | undefined> = process.env): MainRuntimePolicy {
  const { enabled, taskId } = getParlaneQaRuntime(environment)
  return {
    createTray: !enabled,
    isQa: enabled,
    qaTaskId: taskId,
    registerGlobalShortcuts: !enabled,
    registerProtocolClient: false,
    requestSingleInstanceLock: !enabled,
    startAppUpdater: false,
  }
}

/** The installer on Windows starts the program once more to make the running copy quit. */
export function isQuitForInstallRequested(args: readonly string[]): boolean {
  return args.includes(QUIT_FOR_INSTALL_ARGUMENT)
}
