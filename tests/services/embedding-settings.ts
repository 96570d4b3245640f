/** Of somebody whose long files are indexed by the model service at this address. */
export const createEmbeddingSettings = (origin: string, model = 'text-embedding-3-small') => ({
  providers: { openai: { apiHost: origin, apiKey: 'key' } },
  defaultEmbeddingModel: { provider: 'openai', model },
})
