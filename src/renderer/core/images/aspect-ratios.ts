import { isGeminiImageModel } from '../../../shared/models/wire/gemini'

export type ImageModelFamily = 'openai' | 'gemini' | 'default'

/** "auto" leaves the shape of a picture to the model. */
const FEW = ['auto', '1:1', '3:2', '2:3'] as const
const RATIO_OPTIONS = {
  openai: FEW,
  gemini: [...FEW, '4:3', '3:4', '4:5', '5:4', '16:9', '9:16', '21:9'],
  default: FEW,
} as const satisfies Record<ImageModelFamily, readonly string[]>

export type AspectRatio = (typeof RATIO_OPTIONS)[ImageModelFamily][number]

/** The shapes of pictures that a model can be asked for. */
export function getRatioOptionsForModel(modelId: string): readonly AspectRatio[] {
  return RATIO_OPTIONS[getImageModelFamily(modelId)]
}

export function getImageModelFamily(modelId: string): ImageModelFamily {
  if (isGeminiImageModel(modelId)) return 'gemini'
  return modelId.startsWith('gpt-image') ? 'openai' : 'default'
}
