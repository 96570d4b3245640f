import { ClearSessionList } from './clear-session-list'
import { ConfirmModal } from './confirm-modal'
import { registerDialog } from './dialogs'

/** Once at start, before anybody opens one. */
export function registerSharedDialogs(): void {
  registerDialog('confirm', ConfirmModal, { oneQuestionAtATime: true })
  registerDialog('clear-session-list', ClearSessionList)
}
