import type { Message } from './message'

/** Whether the reply at this position answers the first message of the user. */
export function isFirstUserTurn(messages: readonly Message[], position: number): boolean {
  return messages.slice(0, position).filter(message => message.role === 'user').length === 1
}

export function getLastUserMessage(messages: readonly Message[], position: number): Message | undefined {
  return messages.slice(0, position).findLast(message => message.role === 'user')
}
