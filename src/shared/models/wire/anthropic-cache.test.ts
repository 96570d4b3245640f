/*
 * Checks which messages of a conversation get a cache mark, and that marking leaves their other
 * options alone. The table compares positions in whole conversations; the last test looks into one
 * message.
 */
import type { ModelMessage } from 'ai'
import { expect, test } from 'vitest'
import { addAnthropicCacheControl } from './anthropic-cache'

const system: ModelMessage = { role: 'system', content: 's' }
const user: ModelMessage = { role: 'user', content: 'u' }
const assistant: ModelMessage = { role: 'assistant', content: 'a' }

test.each<[string, ModelMessage[], number[]]>([
  ['several turns', [system, user, assistant, user, assistant, user], [0, 3, 5]],
  ['a turn that went on with tools', [user, assistant, user, assistant], [0, 3]],
  ['the first question', [system, user], [0, 1]],
  ['nothing', [], []],
])('%s', (_, messages, positions) => {
  const marked = addAnthropicCacheControl(messages, '1h')
  // The messages above carry no options, so having some shows the mark. In the first row 0 is the
  // system text, 3 the user's turn before the last, 5 the end.
  expect(marked.flatMap((message, index) => (message.providerOptions ? index : []))).toEqual(positions)
})

test('other options of a marked message stay', () => {
  const message = { ...user, providerOptions: { anthropic: { citations: true }, openai: { store: false } } }
  expect(addAnthropicCacheControl([message])[0]?.providerOptions).toEqual({
    anthropic: { citations: true, cacheControl: { type: 'ephemeral' } },
    openai: { store: false },
  })
})
