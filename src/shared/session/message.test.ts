/*
 * Checks how messages are made and copied, how their schemas take damaged fields, which provider
 * metadata is kept and merged, and how user turns are found. Each test builds its own data, so
 * their order does not matter. Where sharing counts, `toBe` checks for the same object, which
 * `toEqual` would not tell from an equal copy.
 */
import { expect, test } from 'vitest'
import { copyMessagesWithMapping, createMessage, MessageSchema, MessageToolCallPartSchema } from './message'
import { mergeProviderMetadata, pickPersistableProviderMetadata } from './provider-metadata'
import { getLastUserMessage, isFirstUserTurn } from './user-turns'

test('a new message without text has no parts', () => {
  expect(createMessage('assistant').contentParts).toEqual([])
  expect(createMessage()).toMatchObject({ role: 'user', contentParts: [] })
  expect(createMessage('user', 'Hello').contentParts).toEqual([{ type: 'text', text: 'Hello' }])
})

test('copied messages get new ids that can be followed, and share their content', () => {
  const messages = [createMessage('user', 'a'), createMessage('assistant', 'b')]
  const { messages: copies, idMapping } = copyMessagesWithMapping(messages)
  expect(copies.map(copy => copy.id)).toEqual(messages.map(message => idMapping.get(message.id)))
  // Two originals and two copies make four distinct ids, so no copy keeps an id.
  expect(new Set([...messages, ...copies].map(message => message.id)).size).toBe(4)
  expect(copies[1]?.contentParts).toBe(messages[1]?.contentParts)
})

test('what a message can do without does not fail it', () => {
  const message = createMessage('user', 'a')
  // Only the damaged count is dropped; the valid one beside it stays. `toEqual` also accepts a key
  // left as undefined.
  expect(MessageSchema.parse({ ...message, usage: { inputTokens: 'many', outputTokens: 3 } })).toEqual({
    ...message,
    usage: { outputTokens: 3 },
  })
  // `tokenCount` is not lenient, so a wrong type there rejects the whole message.
  expect(MessageSchema.safeParse({ ...message, tokenCount: 'many' }).success).toBe(false)
})

test('a file change that waits for approval reads as an edit when its kind is unknown', () => {
  const stats = { mode: 'patch', addedLines: 1, removedLines: 0 }
  const pauseReason = { type: 'file_mutation_approval', title: 'a.txt', preview: '+a', stats }
  const part = { type: 'tool-call', state: 'paused', toolCallId: '1', toolName: 'edit_file', pauseReason }
  expect(MessageToolCallPartSchema.parse(part).pauseReason).toEqual({
    ...pauseReason,
    stats: { ...stats, mode: 'edit' },
  })
})

test('of the metadata of providers only what must go back to them is kept', () => {
  // No key of "openai" is listed as persistable, and the result is then undefined, not an empty
  // object.
  expect(pickPersistableProviderMetadata({ openai: { itemId: '1' } })).toBeUndefined()
  expect(pickPersistableProviderMetadata({ anthropic: { signature: 's', other: 1 }, openai: { itemId: '1' } })).toEqual(
    {
      anthropic: { signature: 's' },
    },
  )
  const signed = { anthropic: { signature: 's', redactedData: 'old' } }
  expect(mergeProviderMetadata(signed, { anthropic: { redactedData: 'new' } })).toEqual({
    anthropic: { signature: 's', redactedData: 'new' },
  })
  // The merge spreads into new objects, so the metadata passed in keeps its old value.
  expect(signed.anthropic.redactedData).toBe('old')
  expect(mergeProviderMetadata(signed, undefined)).toBe(signed)
})

test('the first turn of the user is the one before any other', () => {
  const messages = (['system', 'user', 'assistant', 'user', 'assistant'] as const).map(role =>
    createMessage(role, role),
  )
  // Exactly one user message must stand before the position: none does at 1, one at 2 and 3, two
  // at 4. The user message at 3 does not count itself.
  expect([0, 1, 2, 3, 4].map(position => isFirstUserTurn(messages, position))).toEqual([
    false,
    false,
    true,
    true,
    false,
  ])
  expect(getLastUserMessage(messages, 3)).toBe(messages[1])
  expect(getLastUserMessage(messages, 1)).toBeUndefined()
})
