// Asks for one text beside the conversation, such as a name or a summary, on the road that replies take.
import { ApiError } from '../../../shared/errors/errors'
import { getModelConfig } from '../../../shared/models/registry/model-settings'
import {
  mergeSharedOAuthProviderSettings,
  resolveEffectiveApiKey,
} from '../../../shared/models/sign-in/provider-credentials'
import { ORVENNA_PROVIDER_ID } from '../../../shared/providers/orvenna'
import type { Message, MessageContentPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import type { ProviderOptions, SessionSettings } from '../../../shared/settings/session-settings'
import type { ModelSelection, Settings } from '../../../shared/settings/settings'
import { describeError } from '../../core/session/describe-error'
import { asUserMessage, sequenceMessages } from '../../core/session/sequence-messages'
import { createModel } from '../../models/dependencies/create-model'
import { convertToModelMessages } from '../../models/messages/model-messages'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { mergeDefaultSessionSettings } from './session-settings'

const log = getLogger('ask-for-text')
const SILENCE_LIMIT = 5 * 60_000
const FIRST_CHOICE_SILENCE_LIMIT = 60_000

export interface TextRequest {
  /** Its own model is asked when the first choice can't answer. */
  session: Pick<Session, 'id' | 'type' | 'settings'>
  messages: readonly Message[]
  firstChoice?: ModelSelection
  /** How the chat's own model is to think. */
  providerOptions?: ProviderOptions
  /** Tokens of question and answer together. A first choice with a smaller window is not asked. */
  tokens?: number
  /** Gets all of the text so far; it begins anew when another model has to be asked. */
  onTextChange?(text: string): void
  signal?: AbortSignal
  /** For so many milliseconds models may neither think nor write, however many are asked: a chat may be closed meanwhile. */
  silenceLimit?: number
}

/** Half a text, or none, is a failure. Rejects with that of the last model. */
export async function askForText(request: TextRequest): Promise<string> {
  const { session, firstChoice, tokens = 0, providerOptions, signal } = request
  let silenceLimit = request.silenceLimit ?? SILENCE_LIMIT
  const settings = rendererApplication.settings.getSettings()
  const own = withModel(mergeDefaultSessionSettings(session), settings.defaultChatModel)
  if (firstChoice && (firstChoice.provider !== own.provider || firstChoice.model !== own.modelId)) {
    const chosen = { ...own, provider: firstChoice.provider, modelId: firstChoice.model }
    try {
      if (hasCredential(chosen, settings) && hasRoomFor(tokens, chosen, settings)) {
        const limit = Math.min(FIRST_CHOICE_SILENCE_LIMIT, silenceLimit / 2)
        silenceLimit -= limit
        return await ask(chosen, request, { silenceLimit: limit })
      }
    } catch (error) {
      if (signal?.aborted) throw error
      log.warn('The first choice gave no text, so the chat’s own model is asked:', describeError(error))
    }
  }
  return ask(own, request, { silenceLimit, providerOptions })
}

async function ask(
  settings: SessionSettings,
  { session, messages, onTextChange, signal }: TextRequest,
  { silenceLimit, providerOptions }: { silenceLimit: number; providerOptions?: ProviderOptions },
): Promise<string> {
  const silence = new AbortController()
  let timer = setTimeout(() => silence.abort(), silenceLimit)
  try {
    // The limit that people set is meant for replies.
    const model = await createModel({ ...settings, maxTokens: undefined })
    const accepted = model.isSupportSystemMessage() ? messages : messages.map(asUserMessage)
    const conversation = await convertToModelMessages(sequenceMessages(accepted), {
      modelSupportVision: model.isSupportVision(),
      hasOneText: model.apiStyle === 'openai',
    })
    const stops = AbortSignal.any([silence.signal, ...(signal ? [signal] : [])])
    stops.throwIfAborted()
    const { contentParts, finishReason } = await model.chat(conversation, {
      sessionId: session.id,
      signal: stops,
      providerOptions,
      onResultChange(result) {
        clearTimeout(timer)
        timer = setTimeout(() => silence.abort(), silenceLimit)
        onTextChange?.(joinTexts(result.contentParts))
      },
    })
    const text = joinTexts(contentParts)
    if (finishReason === 'length') throw new ApiError('The answer was cut off')
    if (!text.trim()) throw new ApiError('The answer was empty')
    return text
  } catch (error) {
    throw silence.signal.aborted ? new ApiError('No answer came in time') : error
  } finally {
    clearTimeout(timer)
  }
}

function withModel(settings: SessionSettings, standard: ModelSelection | undefined): SessionSettings {
  if (settings.modelId || !standard) return settings
  return { ...settings, provider: standard.provider, modelId: standard.model }
}

/** Without a key a service would only refuse, and need not see the conversation. Those of the user may take none. */
function hasCredential({ provider = '' }: SessionSettings, { providers, customProviders }: Settings): boolean {
  const isOfUser = provider !== ORVENNA_PROVIDER_ID && customProviders?.some(({ id }) => id === provider)
  return isOfUser || resolveEffectiveApiKey(mergeSharedOAuthProviderSettings(provider, providers), 'desktop') !== ''
}

function hasRoomFor(tokens: number, chosen: SessionSettings, settings: Settings): boolean {
  const { contextWindow } = getModelConfig(chosen, settings, chosen.provider ?? '')
  return !contextWindow || tokens <= contextWindow
}

function joinTexts(parts: readonly MessageContentPart[]): string {
  return parts.map(part => (part.type === 'text' ? part.text : '')).join('')
}
