/*
 * Fits the Anthropic format to Anthropic's own service. The base class builds the calls and asks
 * the methods here for key, host, headers, settings and cache lifetime. A sign-in adds a beta
 * header and a system sentence, while a plain key leaves both as the base class made them. The
 * wrapped fetch comes last on the way out and edits the JSON body that is about to be sent.
 */
import { addresses } from '../../addresses'
import { asRecord, parseRecord } from '../../records'
import type { CallSettings, ChatCallOptions, ModelOptions } from '../call/model-call'
import { isClaudeAdaptiveThinkingModel } from '../reasoning/model-families'
import { AnthropicFormatModel } from './anthropic-format-model'

export interface ClaudeOptions extends ModelOptions {
  claudeApiKey: string
  claudeApiHost: string
  promptCacheTTL?: '5m' | '1h'
}

/** Anthropic's own service. */
export class Claude extends AnthropicFormatModel<ClaudeOptions> {
  override readonly name = 'Claude'

  protected getAccess() {
    return { apiHost: this.options.claudeApiHost, apiKey: this.options.claudeApiKey }
  }

  protected override getRequestHeaders() {
    const abilities = this.options.signIn && addresses.claudeSignInAbilities
    return { ...super.getRequestHeaders(), ...(abilities && { 'anthropic-beta': abilities }) }
  }

  protected override getCallSettings(options: ChatCallOptions): CallSettings {
    const sentence = this.options.signIn && addresses.claudeSignInSentence
    // Spread last, so the sentence replaces a `system` from the base class. Without a sign-in the
    // spread adds nothing.
    return { ...super.getCallSettings(options), ...(sentence && { system: sentence }) }
  }

  protected override getCacheLifetime() {
    return this.options.promptCacheTTL
  }

  protected override getFetch(): typeof globalThis.fetch {
    const send = super.getFetch()
    return (url, init) => send(url, { ...init, body: showThinking(this.modelId, init?.body) })
  }
}

/** Asks for a summary of the thinking, which newer models keep to themselves otherwise. */
function showThinking(modelId: string, body: RequestInit['body']): RequestInit['body'] {
  // A body that isn't text, or that doesn't parse to a record, goes out untouched.
  const request = typeof body === 'string' ? parseRecord(body) : undefined
  if (!request) return body
  const isAdaptive =
    isClaudeAdaptiveThinkingModel(modelId) && typeof asRecord(request.output_config)?.effort === 'string'
  // With an effort given, an adaptive model gets a fresh `thinking`: `{output_config: {effort:
  // 'high'}}` gains `{type: 'adaptive', display: 'summarized'}`. Otherwise the request's own
  // `thinking` is kept and only `display` is added.
  const thinking = isAdaptive ? { type: 'adaptive' } : asRecord(request.thinking)
  if (!thinking || thinking.type === 'disabled' || 'display' in thinking) return body
  return JSON.stringify({ ...request, thinking: { ...thinking, display: 'summarized' } })
}
