// With which model a chat begins, and one goes on that has never had any, as the examples for new users.
import { ORVENNA_PROVIDER_ID } from '../../../shared/providers/orvenna'
import type { Settings } from '../../../shared/settings/settings'
import { authInfoStore } from '../../models/hosted/auth-info'
import { HOSTED_PROVIDER_ID } from '../../models/hosted/use-parlane-ai-models'
import { getUsableProviders } from '../../models/lists/offered-providers'
import { rendererApplication } from '../../platform/application'
import { getHasCompletedFirstSuccessfulChat } from './first-successful-chat'

export interface ChosenModel {
  provider: string
  modelId: string
}

const FIRST_CHAT_DEFAULT_MODEL: ChosenModel = { provider: HOSTED_PROVIDER_ID, modelId: 'parlaneai-3.5' }

interface Situation {
  settings: Settings
  /** Chosen last, in whatever chat. */
  last: ChosenModel | undefined
  /** Who has signed in and never had an answer begins with a model that needs nothing else. */
  isNewUser: boolean
}

/** That of the settings, else the one used last; `preset` is for a chat that has been given one before. */
export function chooseNewChatModel(
  { settings, last, isNewUser }: Situation,
  preset = getPresetModel(settings, last),
): ChosenModel | undefined {
  const hostedModels = listHostedModels(settings)
  if (isNewUser && hostedModels.includes(FIRST_CHAT_DEFAULT_MODEL.modelId)) return FIRST_CHAT_DEFAULT_MODEL
  // New installations name a model of Orvenna. Who has no key there goes on with the service that they asked last, or
  // begins with the hosted one where they have signed in.
  if (preset?.provider !== ORVENNA_PROVIDER_ID || settings.providers?.[ORVENNA_PROVIDER_ID]?.apiKey) return preset
  const canAskLast =
    last &&
    (last.provider === HOSTED_PROVIDER_ID
      ? Boolean(settings.serviceKey)
      : getUsableProviders(settings).some(({ id }) => id === last.provider))
  if (canAskLast) return last
  const [modelId] = hostedModels
  return modelId === undefined ? preset : { provider: HOSTED_PROVIDER_ID, modelId }
}

export function getPresetModel({ defaultChatModel }: Settings, last: ChosenModel | undefined): ChosenModel | undefined {
  return defaultChatModel ? { provider: defaultChatModel.provider, modelId: defaultChatModel.model } : last
}

/** Those that would answer now. */
function listHostedModels({ serviceKey, providers }: Settings): string[] {
  const { models = [], excludedModels = [] } = (serviceKey && providers?.[HOSTED_PROVIDER_ID]) || {}
  return models.map(({ modelId }) => modelId).filter(id => !excludedModels.includes(id))
}

export async function findNewChatModel(): Promise<ChosenModel | undefined> {
  const isNewUser = await checkNewUser()
  const { settings, lastUsedModelStore } = rendererApplication
  return chooseNewChatModel({ settings: settings.getSettings(), last: lastUsedModelStore.getState().chat, isNewUser })
}

/** Signed in to the hosted service, and without any answer so far. */
export async function checkNewUser(): Promise<boolean> {
  return authInfoStore.getState().getTokens() !== undefined && !(await getHasCompletedFirstSuccessfulChat())
}
