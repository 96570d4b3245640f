import { getActionableError } from '../../../../core/session/session-errors'
import { translate } from '../../../../locales/translate'
import { getLogger } from '../../../../platform/logging/logger'
import { toastActions } from '../../../../platform/ui-state/toasts'

const log = getLogger('message-actions')

/** For buttons and menus, which don't wait: a new reply may take minutes. A failure is shown to whoever pressed. */
export function runAction(action: () => unknown): () => void {
  return async () => {
    try {
      await action()
    } catch (error) {
      log.error('A message action failed:', error)
      const reason = getActionableError(error)
      toastActions.add(translate.any(reason instanceof Error ? reason.message : String(reason)))
    }
  }
}
