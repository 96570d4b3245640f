// What the main process tells of new versions, and how to have it look for one.
import { once } from 'es-toolkit'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { type UpdateState, useUpdateStore } from './update-store'

const UP_TO_DATE_MS = 3000
const LONGEST_CHECK_MS = 30_000

const log = getLogger('updates')
const { getState, setState } = useUpdateStore

/** The page listens as long as it is there. */
export const initUpdateListeners = once(() => {
  platform.onUpdaterChecking(() => setState({ status: 'checking', error: null }))
  platform.onUpdaterAvailable(({ version }) => setState({ status: 'available', ...name(version) }))
  platform.onUpdaterNotAvailable(() => {
    const wasAsked = getState().status === 'checking'
    setState({ status: wasAsked ? 'up-to-date' : 'idle' })
    if (wasAsked) leaveAfter(UP_TO_DATE_MS, 'up-to-date')
  })
  platform.onUpdaterProgress(({ percent }) => {
    const { status, progress } = getState()
    if (status !== 'downloading' || progress !== percent) setState({ status: 'downloading', progress: percent })
  })
  platform.onUpdaterDownloaded(({ version }) => setState({ status: 'downloaded', progress: 100, ...name(version) }))
  platform.onUpdaterError(({ message }) => setState({ status: 'error', error: message, progress: 0 }))
})

/** A notice that people have closed comes back for another version. */
const name = (version: string) => ({
  version,
  dismissedVersion: getState().dismissedVersion === version ? version : null,
})

/** Whether anybody could be asked. */
export async function checkForUpdateNow(): Promise<boolean> {
  setState({ status: 'checking', error: null })
  leaveAfter(LONGEST_CHECK_MS, 'checking')
  try {
    const { started } = await platform.checkForUpdate()
    if (!started) leave('checking')
    return true
  } catch (error) {
    log.warn('Nobody looks for updates:', error)
    leave('checking')
    return false
  }
}

let timer: ReturnType<typeof setTimeout> | undefined

/** Whatever has come meanwhile stays, and so does a later wait of the same kind. */
function leaveAfter(duration: number, status: UpdateState['status']): void {
  clearTimeout(timer)
  timer = setTimeout(() => leave(status), duration)
}

function leave(status: UpdateState['status']): void {
  if (getState().status === status) setState({ status: 'idle' })
}
