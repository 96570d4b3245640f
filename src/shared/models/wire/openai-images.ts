/** OpenAI takes sizes where others take a ratio. "auto", like none, leaves the choice to the model. */
export function getOpenAIImageSize(modelId: string, aspectRatio = 'auto'): `${number}x${number}` | undefined {
  const [long, short] = modelId.startsWith('dall-e-3') ? [1792, 1024] : [1536, 1024]
  const [width = 0, height = 0] = aspectRatio.split(':').map(Number)
  if (!(width > 0 && height > 0)) return undefined
  if (width === height) return `${short}x${short}`
  return width > height ? `${long}x${short}` : `${short}x${long}`
}
