import { getParlaneQaRuntime } from './qa-run-mode'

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
