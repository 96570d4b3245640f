// Models that find texts by their meaning, such that judge what was found, and such that read pictures.
import type { EmbeddingModelV4 } from '@ai-sdk/provider'
import { parseKnowledgeBaseModelString } from '../../../shared/knowledge-base/model-strings'
import { hideSecrets } from '../../../shared/models/call/provider-errors'
import { getProviderSettings } from '../../../shared/models/get-model'
import { getParlaneAPIOrigin } from '../../../shared/models/hosted-service'
import type { ModelObject } from '../../../shared/models/providers/model-object'
import { ModelProviderEnum } from '../../../shared/providers/provider-records'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import { getSettings } from '../../store/settings'
import { createRerankClient, type RerankProvider } from '../retrieval/rerank-clients'
import { createModel, getMergedSettings } from './create-model'

/**
 * Turns a name such as 'parlane-ai:text-embedding-3-small' into a provider and a model, merges the
 * settings for both, and asks the created model for its embedding side. Being signed out of the
 * hosted service does not fail here but at the first doEmbed.
 */
export async function createEmbeddingProviderFromModelString(text: string): Promise<EmbeddingModelV4> {
  const names = parseKnowledgeBaseModelString(text)
  if (!names) throw new Error(`Invalid embedding model format: ${text}`)
  const model = await createModel(getMergedSettings(names.providerId, names.modelId))
  const embeddingModel = model.getTextEmbeddingModel({})
  // A model of another kind can be named here as well, so the missing embedding side is reported
  // before anyone tries to embed.
  if (!embeddingModel) throw new Error(`Model ${model.modelId} does not support text embeddings`)
  return embeddingModel
}

/**
 * Returns the model as it was created; whether it can read pictures is not checked here.
 */
export async function createVisionModel(text: string): Promise<ModelObject> {
  const names = parseKnowledgeBaseModelString(text)
  if (!names) throw new Error(`Invalid vision model format: ${text}`)
  return createModel(getMergedSettings(names.providerId, names.modelId))
}

/**
 * Needs no model object, just a host, a token and the model's id, so unlike its neighbours it
 * returns at once. The token is read now: a client made before a new sign-in keeps the old one.
 */
export function createRerankProviderFromModelString(text: string): RerankProvider {
  const names = parseKnowledgeBaseModelString(text)
  if (!names) throw new Error(`Invalid rerank model format: ${text}`)
  const { providerId, modelId } = names
  const settings = getMergedSettings(providerId, modelId)
  const { host, token } = providerId === ModelProviderEnum.ParlaneAI ? getHostedService() : getOwnService(settings)
  // An empty or absent token stops here, before a client exists.
  if (!token) throw new Error(`Missing token for rerank provider: ${providerId}`)
  return { client: createRerankClient(host, token), modelId }
}

/**
 * A function, so that the key is read anew for each provider and not once at loading.
 */
const getHostedService = () => ({ host: getParlaneAPIOrigin(), token: getSettings().serviceKey })

function getOwnService(settings: SessionSettings) {
  const { providerSetting, formattedApiHost: host } = getProviderSettings(settings, getSettings())
  return { host, token: providerSetting.apiKey }
}

/** Why a model failed, as people may read it: some services quote the key. */
export function describeFailure(error: unknown): string {
  // The error does not tell whose key it quotes, so the keys of all configured providers go to
  // hideSecrets along with the service key. A null key becomes undefined, and a thrown value that
  // is no Error is turned into text first.
  const { providers = {}, serviceKey } = getSettings()
  const keys = [serviceKey, ...Object.values(providers).map(({ apiKey }) => apiKey ?? undefined)]
  return hideSecrets(error instanceof Error ? error.message : String(error), keys)
}
