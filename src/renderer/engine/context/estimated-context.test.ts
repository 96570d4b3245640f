/*
 * Checks which messages are counted as going along with the next request, after compaction and the
 * message limit.
 */
import { expect, test } from 'vitest'
import { readMessages, writeMessages } from '../../core/session/test-conversations'
import { getContextMessagesForTokenEstimation, selectMessagesForSendContext } from './estimated-context'

// Limit 2 with the newest on top takes 3 of the four sound messages.
test.each([
  [undefined, true, 'u1 a1 u2 u3'],
  [2, true, 'a1 u2 u3'],
  [2, false, 'u2 u3'],
  [0, true, 'u3'],
  [0, false, ''],
])('of %s earlier messages, with the newest on top: %s', (maxContextMessageCount, preserveLastUserMessage, sent) => {
  // The failed a2 and the unfinished a3 are dropped before the limit is applied, so they take up
  // no places.
  const messages = readMessages('u1 a1 u2 a2 u3 a3').map(message => {
    if (message.id === 'a2') return { ...message, error: 'no connection' }
    return message.id === 'a3' ? { ...message, generating: true } : message
  })
  const selected = selectMessagesForSendContext({
    settings: { maxContextMessageCount },
    msgs: messages,
    preserveLastUserMessage,
  })
  expect(writeMessages(selected)).toBe(sent)
})

test('a summary stands for all that it covers', () => {
  const compactionPoints = [{ summaryMessageId: 's1', boundaryMessageId: 'a1', createdAt: 1 }]
  const chat = { messages: readMessages('y1 u1 a1 s1 u2 a2'), compactionPoints }
  expect(writeMessages(getContextMessagesForTokenEstimation(chat))).toBe('y1 s1 u2 a2')
  // Here the limit takes nothing but the latest message: system message and summary fall away too.
  const settings = { maxContextMessageCount: 1 }
  expect(writeMessages(getContextMessagesForTokenEstimation(chat, { settings }))).toBe('a2')
})
