// Whether the user has ever got an answer: known here once it is "1" or "0". Losing it does no harm.
import { getLogger } from '../../platform/logging/logger'

const KEY = 'parlane:first-successful-chat:v1'

const log = getLogger('first-successful-chat')

export function markFirstSuccessfulChatCompleted(): void {
  try {
    localStorage.setItem(KEY, '1')
  } catch (error) {
    log.warn('Failed to remember the first successful chat:', error)
  }
}
