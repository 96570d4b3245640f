/*
 * Checks how loosely written provider and model names find an entry of the catalog, what the
 * errors say, and how an open choice is filled. The tests share one small list whose order
 * matters, because the first fitting entry wins.
 */
import { expect, test } from 'vitest'
import { completeChoice, describeImageModels, findImageModel } from './find-image-model'

/**
 * The last two ids differ as written but both become "pen1" once case and punctuation are dropped,
 * so they can show an exact hit as well as an ambiguous one.
 */
const models = [
  { provider: 'parlane-ai', modelId: 'brush-2', nickname: 'Brush 2' },
  { provider: 'openai', modelId: 'gpt-image-1', nickname: 'GPT Image 1' },
  { provider: 'custom-a', modelId: 'Pen.1', nickname: 'Mine' },
  { provider: 'custom-a', modelId: 'pen-1', nickname: 'Other' },
]

test.each([
  [{ provider: ' OpenAI ' }, { provider: 'openai' }],
  [{ model: 'gpt image 1' }, { provider: 'openai', modelId: 'gpt-image-1' }],
  [{ model: 'BRUSH 2' }, { provider: 'parlane-ai', modelId: 'brush-2' }],
  [{ model: 'pen-1' }, { provider: 'custom-a', modelId: 'pen-1' }], // exactly this one, though another looks alike
  [
    { provider: 'custom-a', model: 'mine' },
    { provider: 'custom-a', modelId: 'Pen.1' },
  ],
])('%j names a model', (named, found) => expect(findImageModel(models, named)).toEqual(found))

// Given a string, toThrow looks for it anywhere in the message, so a row may stop before the list
// of models ends.
test.each([
  [{ model: 'pen 1' }, 'Image model "pen 1" is ambiguous: custom-a/Pen.1, custom-a/pen-1. Pass the exact model id.'],
  [{ model: '***' }, 'Image model is not available: "***". Available image models: parlane-ai/brush-2 ("Brush 2"), '],
  [{ provider: 'openai', model: 'brush-2' }, 'Image model is not available: "brush-2". '],
  [{ provider: 'nobody' }, 'Image model is not available: provider "nobody" has no configured image models. '],
])('%j tells what is wrong', (named, problem) => expect(() => findImageModel(models, named)).toThrow(problem))

test('the first model that fits completes a choice', () => {
  expect(completeChoice(models, {})).toEqual({ provider: 'parlane-ai', modelId: 'brush-2' })
  expect(completeChoice(models, { provider: 'custom-a' })).toEqual({ provider: 'custom-a', modelId: 'Pen.1' })
  expect(completeChoice([], {})).toEqual({})
})

test('a long list is cut, and an empty one leads to the settings', () => {
  // Twenty names are shown, m0 to m19, which leaves 22 - 20 = 2 to be counted.
  const many = Array.from({ length: 22 }, (_, index) => ({ provider: 'a', modelId: `m${index}`, nickname: '' }))
  expect(describeImageModels(many)).toMatch(/a\/m19, and 2 more via "parlane image models"\.$/)
  expect(describeImageModels([])).toContain('Settings')
})
