// Whether the user has ever got an answer: known here once it is "1" or "0". Losing it does no harm.
import { hasSuccessfulUserAssistantTurn } from '../../core/session/replies'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'

const KEY = 'parlane:first-successful-chat:v1'

const log = getLogger('first-successful-chat')

export function markFirstSuccessfulChatCompleted(): void {
  remember('1')
}

/** Looks through all chats where it was never noted, once. Nobody is taken for a newcomer on a doubt. */
export async function getHasCompletedFirstSuccessfulChat(): Promise<boolean> {
  try {
    const known = localStorage.getItem(KEY)
    if (known === '1' || known === '0') return known === '1'
    const hasAnswer = await findAnswer()
    remember(hasAnswer ? '1' : '0')
    return hasAnswer
  } catch (error) {
    log.error('[firstSuccessfulChat] failed to infer first successful chat state:', error)
    return true
  }
}

async function findAnswer(): Promise<boolean> {
  const { sessions } = rendererApplication
  const { builtInTemplateSessionIds } = await import('../../content/demo-sessions/demo-sessions')
  for (const { id, hidden, type = 'chat' } of await sessions.listAllSessionsMeta()) {
    if (builtInTemplateSessionIds.has(id) || hidden || type !== 'chat') continue
    const session = await sessions.getSession(id)
    const lists = [session?.messages, ...(session?.threads ?? []).map(({ messages }) => messages)]
    if (lists.some(messages => messages && hasSuccessfulUserAssistantTurn(messages))) return true
  }
  return false
}

function remember(answer: '1' | '0'): void {
  try {
    localStorage.setItem(KEY, answer)
  } catch (error) {
    log.warn('Failed to remember the first successful chat:', error)
  }
}
