/** How a model's tokens are counted. The worker that counts knows both ways. */
export type TokenizerType = 'default' | 'deepseek'

/** What a count has to know of a model. */
export interface TokenModel {
  modelId?: string
}

export function getTokenizerType(model?: TokenModel): TokenizerType {
  return model?.modelId?.toLowerCase().includes('deepseek') ? 'deepseek' : 'default'
}
