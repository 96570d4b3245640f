/*
 * Pins which brand a model id is given, above all where two patterns match and the earlier one
 * wins, or where a neighbouring letter, digit or dot prevents a match.
 */
import { expect, test } from 'vitest'
import { matchModelBrand } from './model-brands'

test.each([
  ['gpt-4o', 'openai'],
  ['openai/o3-mini', 'openai'],
  ['text-gpt', 'openai'],
  ['ggpt-x', undefined],
  ['zhipu/glm-4', 'chatglm'],
  ['moonshot-kimi-k2', 'moonshot'],
  ['Magistral-small', 'mistral'],
  ['tencent/hy4-pro', 'hunyuan'],
  ['hy4', 'hunyuan'],
  ['hy40', undefined],
  ['xiaomi/mimo-7b', 'xiaomi'],
  ['xiaomi.mimo', undefined],
  ['', undefined],
])('%s is a model of %s', (modelId, brand) => expect(matchModelBrand(modelId)).toBe(brand))
