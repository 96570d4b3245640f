/*
 * Pins down what base address and path come out of the many forms in which people type a service's
 * address. Each table row holds the typed text first and the expected result last. Chat
 * completions and responses compare host and path together, while the Claude, Gemini and Azure
 * tests look at the host or endpoint alone.
 */
import { describe, expect, test } from 'vitest'
import {
  normalizeAzureEndpoint,
  normalizeClaudeHost,
  normalizeGeminiHost,
  normalizeOpenAIApiHostAndPath,
  normalizeOpenAIResponsesHostAndPath,
} from './api-hosts'

describe('chat completions', () => {
  // A published host in a known short form gets its real base and loses the typed path; with
  // "/api/v1" already typed it matches no such form, so "/other" stays. A typed path also keeps
  // "/v1" from being added, as "/custom" shows. Hosts are compared whole, so the last row counts
  // as a foreign one.
  test.each([
    ['', '', 'https://api.openai.com/v1', '/chat/completions'],
    ['', '/other', 'https://api.openai.com/v1', '/chat/completions'],
    [' api.openai.com ', '/other', 'https://api.openai.com/v1', '/chat/completions'],
    ['https://openrouter.ai/api/', '/other', 'https://openrouter.ai/api/v1', '/chat/completions'],
    ['https://openrouter.ai/api/v1', '/other', 'https://openrouter.ai/api/v1', '/other'],
    ['localhost:11434', '', 'https://localhost:11434/v1', '/chat/completions'],
    ['http://127.0.0.1:1234/', '', 'http://127.0.0.1:1234/v1', '/chat/completions'],
    ['HTTPS://Host.Example/v1/chat/completions', '', 'https://Host.Example/v1', '/chat/completions'],
    ['https://host.example/custom', 'generate', 'https://host.example/custom', '/generate'],
    ['https://api.openai.com.evil.test', '', 'https://api.openai.com.evil.test/v1', '/chat/completions'],
  ])('"%s" with path "%s"', (apiHost, apiPath, host, path) => {
    expect(normalizeOpenAIApiHostAndPath({ apiHost, apiPath })).toEqual({ apiHost: host, apiPath: path })
  })
})

describe('responses', () => {
  // Typing "/responses" counts as no path of one's own, so the host still gets "/v1"; "answers" is
  // one, and the host stays as typed.
  test.each([
    ['https://host.example', '', 'https://host.example/v1', '/responses'],
    ['https://host.example', ' /responses ', 'https://host.example/v1', '/responses'],
    ['https://host.example/v1/responses', '', 'https://host.example/v1', '/responses'],
    ['https://host.example/api', 'answers', 'https://host.example/api', '/answers'],
  ])('"%s" with path "%s"', (apiHost, apiPath, host, path) => {
    expect(normalizeOpenAIResponsesHostAndPath({ apiHost, apiPath })).toEqual({ apiHost: host, apiPath: path })
  })
})

test.each([
  ['https://api.anthropic.com/', 'https://api.anthropic.com/v1'],
  ['https://api.anthropic.com/v1', 'https://api.anthropic.com/v1'],
  [' https://relay.example/claude/ ', 'https://relay.example/claude'],
])('Claude is asked at "%s"', (typed, apiHost) => {
  expect(normalizeClaudeHost(typed).apiHost).toBe(apiHost)
})

test('Gemini hosts get their version', () => {
  expect(normalizeGeminiHost('https://relay.example/ ').apiHost).toBe('https://relay.example/v1beta')
})

// A word without dot or colon is a resource name. Longer addresses are cut to their origin, and
// text that can't be parsed is kept.
test.each([
  ['my-resource', 'https://my-resource.openai.azure.com/openai'],
  ['localhost:8080', 'https://localhost:8080/openai'],
  ['[::1]:8080', 'https://[::1]:8080/openai'],
  ['https://host.example/openai/deployments/x', 'https://host.example/openai'],
  ['https://not an address', 'https://not an address/openai'],
])('Azure is asked at "%s"', (typed, endpoint) => {
  expect(normalizeAzureEndpoint(typed).endpoint).toBe(endpoint)
})
