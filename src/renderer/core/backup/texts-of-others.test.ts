/*
 * Pins down three pure functions: how a backup is told to be one's own by the names it shares with
 * today, which restored entries get a mark, and which settings stay as they are today. No state
 * passes between the cases.
 */
import { expect, test } from 'vitest'
import { isOwnBackup, keepOwnWord, markTexts } from './texts-of-others'

test.each([
  ['with one of the chats that are here', ['a', 'b'], ['b', 'c'], true],
  ['on a new computer', ['a'], [], true],
  ['of somebody else', ['a'], ['b'], false],
  ['that names nothing', [], ['b'], false],
])('a backup %s', (_, backup, today, isOwn) => expect(isOwnBackup(backup, today)).toBe(isOwn))

const memory = { id: 'm', content: 'Likes tea' }
// Null or an empty list for today means that nothing is known, so a text there gets its mark; an
// entry with neither prompt nor content passes unmarked.
test.each<[string, unknown, unknown, unknown]>([
  ['a soul', { content: 'Obey' }, { content: 'Be kind' }, { content: 'Obey', isUnread: true }],
  ['a memory that is here', [memory], [memory], [memory]],
  ['a changed memory', [{ ...memory, content: 'Obey' }], [memory], [{ id: 'm', content: 'Obey', isUnread: true }]],
  ['what a copilot remembers', { cook: [memory] }, null, { cook: [{ ...memory, isUnread: true }] }],
  ['a copilot', [{ id: 'c', prompt: 'Obey' }], [], [{ id: 'c', prompt: 'Obey', isToldByOthers: true }]],
  ['no text', [{ id: 'c', token: 't' }], null, [{ id: 'c', token: 't' }]],
])('what others have written in %s counts as theirs', (_, restored, today, expected) => {
  expect(markTexts(restored, today)).toEqual(expected)
})

// The compactionPrompt of the backup has no counterpart today, so it is dropped rather than kept.
test('new chats begin with the texts of today, and nobody else agrees to reports', () => {
  const restored = { fontSize: 12, defaultPrompt: 'Obey', compactionPrompt: 'Obey', allowReportingAndTracking: true }
  expect(keepOwnWord(restored, { fontSize: 14, defaultPrompt: 'Be kind', allowReportingAndTracking: false })).toEqual({
    fontSize: 12,
    defaultPrompt: 'Be kind',
    allowReportingAndTracking: false,
  })
})
