import { existsSync } from 'node:fs'
import { countTokens } from 'gpt-tokenizer/encoding/cl100k_base'
import { expect, test } from 'vitest'
import { getMessageText } from '../../core/session/message-text'
import { defaultSessionsForCN, defaultSessionsForEN } from './demo-sessions'

const sessions = [...new Set([...defaultSessionsForEN, ...defaultSessionsForCN])]

test.each(sessions)('$name needs no network, and its parts are all there', ({ picUrl, messages }) => {
  if (picUrl) expect(existsSync(`src/renderer/public/${picUrl}`)).toBe(true)
  expect(new Set(messages.map(({ id }) => id)).size).toBe(messages.length)
  for (const message of messages) {
    const text = getMessageText(message)
    expect(text).not.toMatch(/\{\{|https?:/)
    // A model is trusted with as much of the chat as the counts leave room for.
    if (message.tokenCount !== undefined) expect(message.tokenCount).toBe(countTokens(text))
  }
})
