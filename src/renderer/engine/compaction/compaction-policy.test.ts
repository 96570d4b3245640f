/*
 * Checks when a chat counts as too full and which messages would then be summarised. The first
 * tests call shouldCompact through judge, with a count that is remembered, estimated or stored on
 * the message, and compare it with the model's threshold. The last calls getCompactionContext
 * directly and needs no application.
 */
import { QueryClient } from '@tanstack/react-query'
import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import { readMessage, readMessages, writeMessages } from '../../core/session/test-conversations'
import { type RendererApplication, setRendererApplication } from '../../platform/application'
import { getContextTokensCacheKey, rememberCount } from '../context/remembered-count'
import { getCompactionContext, shouldCompact } from './compaction-policy'

const sessionSettings = { provider: 'mine', modelId: 'seer' }
const globalSettings = createDefaultSettings()

const judge = async (messages: Message[], modelId = 'seer') => {
  const session = { id: 'chat', name: '', messages }
  const settings = { ...sessionSettings, modelId }
  return shouldCompact({
    sessionId: 'chat',
    session,
    sessionSettings: settings,
    globalSettings,
    pendingMessage: undefined,
  })
}

// Of 128,000 tokens 32,000 are kept for the reply, and 57,600 is 0.6 of the remaining 96,000. The
// comparison is strict, so only one token more overflows.
test.each([
  [57_600, false],
  [57_601, true],
])('the figure of the gauge decides: with %i tokens of a window of 128,000 it is %s', async (tokens, expected) => {
  setRendererApplication({ queryClient: new QueryClient() } as RendererApplication)
  const messages = readMessages('u1 a1')
  // The key must equal the one that shouldCompact builds, or an estimate decides instead.
  rememberCount(
    getContextTokensCacheKey({ sessionId: 'chat', lastMessageId: 'a1', tokenizerType: 'default' }),
    tokens,
    2,
  )
  expect(await judge(messages)).toBe(expected)
})

test('a chat that nobody has counted yet is estimated', async () => {
  setRendererApplication({ queryClient: new QueryClient() } as RendererApplication)
  // 320,000 characters, enough to be estimated above 57,600 tokens.
  const long = { ...readMessage('u1'), contentParts: [{ type: 'text' as const, text: 'A tide. '.repeat(40_000) }] }
  expect(await judge([long])).toBe(true)
  expect(await judge([{ ...long, tokenCountMap: { default: 500 } }])).toBe(false)
  // The program knows how much this one reads, also right after its start.
  expect(await judge([long], 'gpt-4.1')).toBe(false)
})

test('the message that is about to be sent takes its place in the limit, and is not summarised', () => {
  const session = { id: 'chat', name: '', messages: readMessages('y1 u1 a1 u2 a2 u3 a3') }
  const summarise = (maxContextMessageCount: number) =>
    writeMessages(
      getCompactionContext(session, { ...sessionSettings, maxContextMessageCount }, globalSettings, readMessage('u4')),
    )
  expect(summarise(Number.MAX_SAFE_INTEGER)).toBe('y1 u1 a1 u2 a2 u3 a3')
  // The pending u4 is cut together with the others and then filtered out by its id, which leaves
  // u3 and a3 beside y1.
  expect(summarise(2)).toBe('y1 u3 a3')
})
