// What the page for pictures and those who make them agree on.

/** The most that one request takes. */
export const MAX_REFERENCE_IMAGES = 14
export const GENERATED_IMAGE_LOAD_TIMEOUT_MS = 30_000

/** By model id. Old records name no model. */
export const HISTORY_IMAGE_MODEL_DISPLAY_NAMES: Readonly<Record<string, string>> = {
  '': 'GPT Image',
  'parlaneai-paint': 'ParlaneAI Paint',
  'gemini-2.5-flash-image': 'Nano Banana',
  'gemini-3-pro-image-preview': 'Nano Banana Pro',
  'gemini-3-pro-image': 'Nano Banana Pro',
  'gemini-3.1-flash-image-preview': 'Nano Banana 2',
  'gemini-3.1-flash-image': 'Nano Banana 2',
  'gpt-image-1': 'GPT Image 1',
  'gpt-image-1.5': 'GPT Image 1.5',
  'gpt-image-2': 'GPT Image 2',
}
