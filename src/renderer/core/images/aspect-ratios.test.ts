/*
 * Pins which family a model id falls into, where upper case counts, and which ratios follow from
 * it.
 */
import { expect, test } from 'vitest'
import { getImageModelFamily, getRatioOptionsForModel } from './aspect-ratios'

test.each([
  ['gemini-3.1-flash-image', 'gemini'],
  ['image-gemini-x', 'gemini'],
  ['Gemini-2.5-Flash-Image', 'default'],
  ['gemini-3.7-flash', 'default'],
  ['gpt-image-1', 'openai'],
  ['dall-e-3', 'default'],
])('%s paints as %s', (modelId, family) => expect(getImageModelFamily(modelId)).toBe(family))

// This holds in one direction: 16:9 is lost on the way from Gemini to OpenAI.
test('a choice outlives the change to a model that has it, too', () => {
  const [gemini, openai] = ['gemini-3-pro-image', 'gpt-image-1'].map(getRatioOptionsForModel)
  expect(openai?.filter(ratio => !gemini?.includes(ratio))).toEqual([])
  expect(gemini).toContain('16:9')
  expect(openai).not.toContain('16:9')
})
