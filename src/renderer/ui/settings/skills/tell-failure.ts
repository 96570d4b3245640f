import { translate } from '../../../locales/translate'
import { toastActions } from '../../../platform/ui-state/toasts'

/** In the words of whoever failed, or else in these. */
export function tellFailure(error: unknown, text: string): void {
  toastActions.add(describeFailure(error, text))
}

export function describeFailure(error: unknown, text: string): string {
  const message = error instanceof Error ? error.message : error
  return typeof message === 'string' && message ? translate.any(message) : text
}
