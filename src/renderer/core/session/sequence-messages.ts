// Brings a conversation into an order and shape that every provider accepts.
import type { Message, MessageContentPart } from '../../../shared/session/message'
import {
  getMessageText,
  hasCompletedToolCalls,
  isEmptyForModelRequest,
  isEmptyMessage,
  mergeMessages,
} from './message-text'

/**
 * Puts a message that was sent into a running reply before that reply, which was written with it in view. A reply that
 * was cut short for such a message keeps it behind.
 */
export function orderSteeredMessagesForModel(messages: readonly Message[]): Message[] {
  const ordered = [...messages]
  for (let index = 1; index < ordered.length; index++) {
    const message = ordered[index]
    if (message?.role !== 'user' || !message.steered) continue
    let replyIndex = index - 1
    while (ordered[replyIndex]?.isSummary) replyIndex--
    const reply = ordered[replyIndex]
    if (reply?.role !== 'assistant' || reply.finishReason === 'steered') continue
    ordered.splice(index, 1)
    ordered.splice(replyIndex, 0, message)
  }
  return ordered
}

/** One system message at the front, then user and assistant in turn, starting with the user. */
export function sequenceMessages(messages: readonly Message[]): Message[] {
  const ordered = orderSteeredMessagesForModel(messages)
  const systemParts = ordered.flatMap(message => (message.role === 'system' ? message.contentParts : []))
  const system = createTurn('system', systemParts)
  const turns = alternateTurns(ordered.filter(message => message.role !== 'system' && !isEmptyForModelRequest(message)))
  if (isEmptyMessage(system)) return turns
  return turns.length ? [system, ...turns] : [{ ...system, role: 'user' }]
}

/** For models that take no system message. */
export function asUserMessage(message: Message): Message {
  return message.role === 'system' ? { ...message, role: 'user' } : message
}

function alternateTurns(messages: readonly Message[]): Message[] {
  const turns: Message[] = []
  let turn = createTurn('user', [])
  for (const message of messages) {
    if (message.role === turn.role) {
      turn = mergeMessages(turn, message)
    } else if (message.role !== 'assistant' || turns.length > 0 || !isEmptyForModelRequest(turn)) {
      if (!isEmptyForModelRequest(turn)) turns.push(turn)
      turn = message
    } else if (hasCompletedToolCalls(message)) {
      turns.push({ ...createTurn('user', [{ type: 'text', text: 'OK.' }]), id: 'user_before_assistant_id' })
      turn = message
    } else {
      turn = mergeMessages(turn, createTurn('user', [{ type: 'text', text: quote(getMessageText(message)) }]))
    }
  }
  return isEmptyForModelRequest(turn) ? turns : [...turns, turn]
}

function createTurn(role: Message['role'], contentParts: MessageContentPart[]): Message {
  return { id: '', role, contentParts }
}

function quote(text: string): string {
  const lines = text.replace(/\n$/, '').split('\n')
  return lines.map(line => `> ${line}`).join('\n') + (text.endsWith('\n\n') ? '\n\n' : '\n')
}
