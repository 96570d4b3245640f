/*
 * Covers two linked decisions: which earlier reasoning is sent back to a model, and whether
 * Claude's thinking must be switched off when a turn resumes. The first depends on provider, model
 * id and API style together. The second reads the parts of the last message in order, so the
 * sequence in each row matters.
 */
import { expect, test } from 'vitest'
import type { ModelApiStyle } from '../../providers/provider-records'
import type { MessageContentPart } from '../../session/message'
import { resolveReasoningReplayPolicy, shouldDisableClaudeThinkingForUnsignedResume } from './replay'

// The "deepseek" provider keeps reasoning whatever the model. The two "siliconflow" rows differ in
// nothing but the style, which decides there.
test.each<[string, string, ModelApiStyle | undefined, string]>([
  ['claude', 'claude-sonnet-4', 'anthropic', 'signed'],
  ['bedrock', 'claude-sonnet-4', 'anthropic', 'none'],
  ['deepseek', 'deepseek-chat', 'openai', 'all'],
  ['my-service', 'deepseek-r1', undefined, 'all'],
  ['siliconflow', 'deepseek-r1', 'openai', 'all'],
  ['siliconflow', 'deepseek-r1', undefined, 'none'],
  ['moonshot', 'kimi-k3', 'openai', 'all'],
  ['my-service', 'moonshotai/kimi-k2.6', undefined, 'all'],
  ['opencode-go', 'kimi-k3', 'anthropic', 'signed'],
  ['openai', 'gpt-5', 'openai', 'none'],
])('%s with %s in style %s sees its earlier reasoning: %s', (provider, modelId, apiStyle, expected) => {
  const { preserveReasoning, signedReasoningOnly } = resolveReasoningReplayPolicy(provider, { modelId, apiStyle })
  // Folds the two fields of the policy into one word, so that a row can name the expected result.
  expect(preserveReasoning ? (signedReasoningOnly ? 'signed' : 'all') : 'none').toBe(expected)
})

const signed: MessageContentPart = {
  type: 'reasoning',
  text: 'Hm.',
  providerMetadata: { anthropic: { signature: 's' } },
}
const unsigned: MessageContentPart = { type: 'reasoning', text: 'Hm.' }
const finished: MessageContentPart = { type: 'tool-call', state: 'result', toolCallId: '1', toolName: 't' }
const paused: MessageContentPart = { ...finished, state: 'paused' }
const words: MessageContentPart = { type: 'text', text: 'Let me look.' }
/**
 * Text with this mark is passed over in the search for signed thinking; plain text ends it.
 */
const protocolOnly: MessageContentPart = { ...words, protocolOnly: true }

// In the second row the words come first, so the signed part after them is not reached. A paused
// call isn't sent, so the fourth row has nothing to resume from.
test.each<[string, MessageContentPart[], string, boolean]>([
  ['after unsigned thinking', [unsigned, finished], 'claude-sonnet-4', true],
  ['after words and late thinking', [words, signed, finished], 'claude-sonnet-4', true],
  ['after signed thinking', [protocolOnly, signed, finished], 'claude-sonnet-4', false],
  ['without a finished call', [unsigned, paused], 'claude-sonnet-4', false],
  ['of a model that refuses the switch', [unsigned, finished], 'claude-opus-5', false],
])('a turn that goes on %s', (_, contentParts, modelId, disable) => {
  const message = { role: 'assistant' as const, contentParts }
  expect(shouldDisableClaudeThinkingForUnsignedResume(message, true, modelId)).toBe(disable)
  // Where unsigned reasoning is accepted, no order of parts turns thinking off.
  expect(shouldDisableClaudeThinkingForUnsignedResume(message, false, modelId)).toBe(false)
})
