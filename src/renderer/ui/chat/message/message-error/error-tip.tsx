/*
 * Turns the kind of a failure into a sentence for people, often with a link to the settings that
 * may help. ErrorTip chooses by kind and hands api and network failures to components of their
 * own, which need hooks that the other kinds do not. For an api failure the HTTP status is asked
 * first, and the provider's name and settings page are used only when the status has no text.
 * Nothing here classifies a failure: that has been done by the time the kind arrives.
 */
import { Anchor } from '@mantine/core'
import { ModelProviderEnum } from '../../../../../shared/providers/provider-records'
import { AnyRichText, RichText } from '../../../../locales/rich-text'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { getHelpPage } from '../../../render/error-notices/help-pages'
import { ParlaneAIErrorMessage } from '../../../render/error-notices/hosted-error-text'
import { SettingsLink } from '../../../render/error-notices/settings-link'
import { getProviderName, type MessageErrorKind } from './error-presentation'

/**
 * A status that is not listed, such as 404, is no mistake: ApiErrorTip then falls back to its text
 * about the provider.
 */
export const httpStatusCodeI18nKeys: Readonly<Partial<Record<number, PlainTextKey>>> = {
  401: 'HTTP error: Unauthorized (401). Your authentication credentials are invalid or have expired. Please check your API key or login status.',
  403: 'HTTP error: Forbidden (403). You do not have permission to access this resource. Please check your API key permissions or account status.',
  408: 'HTTP error: Request Timeout (408). The server took too long to respond. Please try again later.',
  429: 'HTTP error: Too Many Requests (429). The service is currently experiencing high demand or resource limitations. Please wait a moment and try again.',
  500: 'HTTP error: Internal Server Error (500). The server encountered an unexpected error. Please try again later.',
  502: 'HTTP error: Bad Gateway (502). The server received an invalid response from the upstream service. This is usually a temporary issue, please try again later.',
  503: 'HTTP error: Service Unavailable (503). The server is temporarily unavailable, possibly due to maintenance or overload. Please try again later.',
  504: 'HTTP error: Gateway Timeout (504). The server did not receive a timely response from the upstream service. This is usually a temporary issue, please try again later.',
}

interface ErrorTipProps {
  /**
   * Only the kind and its own fields are needed, so a whole MessageErrorPresentation fits here
   * too.
   */
  presentation: MessageErrorKind
  /** The display name of the model that failed. */
  model?: string
}

/** Says what went wrong and what can be done about it, with links that lead there. */
export function ErrorTip({ presentation, model }: ErrorTipProps) {
  const t = useTranslate()
  // There is no default branch, so a kind that is added to the union needs its own case here.
  switch (presentation.kind) {
    case 'context-limit':
      return t(
        "Your conversation has exceeded the model's context limit. Try compressing the conversation, starting a new chat, or reducing the number of context messages in settings.",
      )
    case 'ocr-failed':
      return (
        <RichText
          text="OCR processing failed (provider: {{aiProvider}}). Please check your <OpenSettingButton>OCR model settings</OpenSettingButton> and ensure the configured model is available."
          values={{ aiProvider: presentation.provider }}
          elements={{ OpenSettingButton: <SettingsLink path="/default-models" /> }}
        />
      )
    case 'api':
      return <ApiErrorTip {...presentation} />
    case 'network':
      // A component of its own, because it reads the proxy with a hook, and a hook must not be
      // called in only some branches of a switch.
      return <NetworkErrorTip {...presentation} />
    case 'paint-not-supported':
      return (
        <RichText
          text="ai provider no implemented paint tips"
          values={{ aiProvider: getProviderName(presentation.providerId) }}
          elements={{ 0: <SettingsLink /> }}
        />
      )
    case 'tool-unavailable':
      return t('Tool call failed')
    // The only case that uses the model: the text for such a code may name it, as in "enabled for
    // Model Luna".
    case 'known-parlane-api':
      return <ParlaneAIErrorMessage errorCode={presentation.errorCode} model={model} />
    case 'unknown':
      return (
        <RichText
          text="unknown error tips"
          elements={{
            0: <Anchor inherit href={getHelpPage('faqs', 'message_error')} target="_blank" rel="noreferrer" />,
          }}
        />
      )
  }
}

function ApiErrorTip({ providerId, httpStatusCode }: { providerId?: string; httpStatusCode?: number }) {
  const t = useTranslate()
  // Without a status this stays undefined and the provider decides. With 401 the same text appears
  // for every provider, and it carries no link; the button to the settings is then added by the
  // component around this one.
  const explanation = httpStatusCode && httpStatusCodeI18nKeys[httpStatusCode]
  if (explanation) return t(explanation)

  const values = { aiProvider: getProviderName(providerId) }
  // With the id "orvenna" the link leads to /provider/orvenna, without an id to the general
  // /provider page.
  const elements = { buttonOpenSettings: <SettingsLink path={providerId ? `/provider/${providerId}` : '/provider'} /> }
  // This provider's failures are put down to a passing fault of the service; for the others the
  // text points to the configuration or the account.
  if (providerId === ModelProviderEnum.ParlaneAI) {
    return (
      <RichText
        text="Connection to {{aiProvider}} failed. This typically occurs due to a temporary service issue. Please try again later or <buttonOpenSettings>check your settings</buttonOpenSettings>."
        values={values}
        elements={elements}
      />
    )
  }
  return (
    <AnyRichText
      text="Connection to {{aiProvider}} failed. This typically comes from a wrong configuration or a problem with your {{aiProvider}} account. Please <buttonOpenSettings>check your settings</buttonOpenSettings> and make sure that your account is in good standing."
      values={values}
      elements={elements}
    />
  )
}

function NetworkErrorTip({ host }: { host: string }) {
  const t = useTranslate()
  // Selecting the proxy alone keeps this from rendering again when some other setting changes.
  const proxy = useSettingsStore(settings => settings.proxy)
  // The second sentence appears only when a proxy is set. It begins with a space because it
  // follows the first one directly.
  return (
    <>
      {t('network error tips', { host })}
      {proxy && ` ${t('network proxy error tips', { proxy })}`}
    </>
  )
}
