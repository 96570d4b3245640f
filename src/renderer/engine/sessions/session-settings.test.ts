/*
 * Checks which value wins when a chat, the program's settings and the model used last each have a
 * say. Every test calls useSettings first, because it installs the application object that the
 * settings functions read. That object is shared and stays until the next call, so the order of
 * calls within a test matters.
 */
import { expect, test } from 'vitest'
import type { Settings } from '../../../shared/settings/settings'
import { setRendererApplication } from '../../platform/application'
import { initEmptyChatSession } from './new-session'
import { getSessionSettings, getSessionTokenModel, mergeDefaultSessionSettings } from './session-settings'

const lastUsed = { provider: 'openai', modelId: 'gpt-4o' }

function useSettings(settings: Partial<Settings>) {
  setRendererApplication({
    settings: { getSettings: () => settings },
    lastUsedModelStore: { getState: () => ({ chat: lastUsed }) },
    sessionQueryBridge: { getSession: async () => null },
  } as never)
}

test("a chat's own settings count, where they say something that can be used", () => {
  useSettings({ topP: 1 })
  const settings = { maxContextMessageCount: undefined, temperature: 'hot' as never, topP: 0.5 }
  // The chat's topP of 0.5 beats the program's 1, and an undefined message count becomes the
  // largest safe integer. The unusable temperature is dropped; toEqual would also accept the key
  // with undefined.
  expect(mergeDefaultSessionSettings({ settings })).toEqual({ maxContextMessageCount: 2 ** 53 - 1, topP: 0.5 })
  expect(mergeDefaultSessionSettings({ type: 'picture', settings: { imageGenerateNum: 3 } })).toEqual({
    imageGenerateNum: 3,
  })
  expect(getSessionTokenModel({ settings: lastUsed })).toEqual(lastUsed)
  expect(getSessionTokenModel({ settings: { provider: 'openai' } })).toBeUndefined()
})

test.each([
  [undefined, undefined, undefined],
  [undefined, false, false],
  [true, false, true],
  [false, true, false],
])('a chat that says %j of streaming, in a program that says %j, goes by %j', (ofChat, ofProgram, expected) => {
  useSettings({ stream: ofProgram })
  // Only undefined falls through to the program: in the last row the chat's false must beat true,
  // which a plain || would get wrong.
  expect(mergeDefaultSessionSettings({ settings: { stream: ofChat } }).stream).toBe(expected)
})

test('a new chat begins with the default prompt and model, or with the model used last', async () => {
  const maker = { provider: 'maker', model: 'seer' }
  useSettings({ defaultPrompt: 'Be kind.', defaultChatModel: maker, temperature: 0, topP: 0.5 })
  expect(initEmptyChatSession()).toMatchObject({
    name: 'Untitled',
    messages: [{ role: 'system', contentParts: [{ type: 'text', text: 'Be kind.' }] }],
    settings: { provider: 'maker', modelId: 'seer', temperature: 0, topP: 0.5 },
  })
  // The bridge resolves to null for any id, so only the program's values remain, with no model.
  expect(await getSessionSettings('gone')).toEqual({ temperature: 0, topP: 0.5 })
  useSettings({ maxContextMessageCount: 7 })
  expect(initEmptyChatSession()).toMatchObject({ messages: [], settings: { ...lastUsed, maxContextMessageCount: 7 } })
})
