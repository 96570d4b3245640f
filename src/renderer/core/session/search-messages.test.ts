/*
 * Searches chats of a single message for words as people type them, and checks that the pattern
 * made from the same words also matches the JSON of each chat that is found.
 */
import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import { createRecordPattern, searchSessionMessages } from './search-messages'

const text = (text: string): Message['contentParts'][number] => ({ type: 'text', text })

test.each<[words: string, parts: Message['contentParts'], isFound: boolean]>([
  ['Tide', [text('the tides')], true],
  ['t.de', [text('tide')], false],
  ['say "tide"\\', [text('They say "tide"\\.')], true],
  ['10\tm', [text('10\tm')], true],
  ['ÉTÉ 水', [text('l’été 水')], true],
  ['🌊', [text('a 🌊')], true],
  ['ImAge]', [{ type: 'image', storageKey: 'picture' }], true],
  ['one\ntwo', [text('one'), text('two')], true],
  ['tide', [{ type: 'text', text: 'tide', protocolOnly: true }], false],
  ['tide', [{ type: 'reasoning', text: 'tide' }], false],
])('%j is looked for as it was typed, and its record is never passed over', (words, contentParts, isFound) => {
  const session = { id: 'chat', name: '', messages: [{ id: '1', role: 'user' as const, contentParts }] }
  expect(searchSessionMessages(session, words)).toHaveLength(isFound ? 1 : 0)
  // JSON writes a quote or a tab with a backslash, so the pattern has to allow for that. No
  // pattern at all passes too, and for chats that are not found nothing is asked of it.
  if (isFound) expect(createRecordPattern(words)?.test(JSON.stringify(session)) ?? true).toBe(true)
})
