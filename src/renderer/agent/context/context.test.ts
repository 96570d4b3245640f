import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import { readMessage } from '../../core/session/conversation-notation'
import { escapeXmlText, formatFileSize, mergeAttachmentContent } from './attachment-text'
import { insertTimeGapReminders } from './time-gap-reminders'

test('the model hears the time after every pause', () => {
  const minute = 60_000
  const at = (id: string, time: number): Message => ({ ...readMessage(id), timestamp: time * minute })
  const messages = [at('u1', 30), at('a1', 90), at('u2', 119), at('u3', 149), at('s1', 900), readMessage('u4')]
  const timed = (now: number) =>
    insertTimeGapReminders(messages, { now: now * minute, anchorTimestamp: 1 }).map(({ id }) => id)
  const reminder = (time: number) => `time-gap-reminder-${time * minute}`
  expect(timed(178)).toEqual(['u1', 'a1', 'u2', 'u3', reminder(149), 's1', 'u4'])
  expect(timed(179)).toEqual(['u1', 'a1', 'u2', 'u3', reminder(149), 's1', 'u4', reminder(179)])
  expect(insertTimeGapReminders([readMessage('u1')], { now: 9e9 })).toHaveLength(1)
})

test('attachments are written behind the text of a message', () => {
  const message = readMessage('u1')
  const image = { type: 'image' as const, storageKey: 'k' }
  const merged = mergeAttachmentContent({ ...message, contentParts: [...message.contentParts, image] }, ' + file')
  expect(merged.contentParts).toEqual([image, { type: 'text', text: 'u1 + file' }])
  expect(escapeXmlText('a<b>&c')).toBe('a&lt;b&gt;&amp;c')
  expect([0, 1023, 1536, 5 * 1024 ** 2].map(formatFileSize)).toEqual(['unknown', '1023B', '1.5KB', '5.0MB'])
})
