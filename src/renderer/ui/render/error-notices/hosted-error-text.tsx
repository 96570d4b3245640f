import { Anchor } from '@mantine/core'
import type { ReactElement, ReactNode } from 'react'
import { addresses } from '../../../../shared/addresses'
import { ParlaneAIAPIError } from '../../../../shared/errors/hosted-service-errors'
import { AnyRichText } from '../../../locales/rich-text'
import { platform } from '../../../platform/desktop/platform'
import { getHelpPage } from './help-pages'
import { SettingsLink } from './settings-link'

const SUPPORTED_WEB_BROWSING_MODELS = 'gemini-2.0-flash(API), perplexity API'

interface HostedErrorTextProps {
  /** From the table of the hosted service's errors. */
  text: string
  model: string
  /** Says on the maker's site which link led there. */
  trackingSource: string
  /** For the words that lead to the settings as such. */
  settingsLink?: ReactElement
  /** Before people go to a page of the settings: a notice in a dialog closes. */
  onLeave?: () => void
}

/** A text of the hosted service's error table with working links. */
export function HostedErrorText(props: HostedErrorTextProps) {
  const { text, model, trackingSource, settingsLink = <PlainWords />, onLeave } = props
  return (
    <AnyRichText
      text={text}
      values={{
        model,
        support_email: addresses.supportEmail,
        supported_web_browsing_models: SUPPORTED_WEB_BROWSING_MODELS,
      }}
      elements={{
        OpenSettingButton: settingsLink,
        OpenExtensionSettingButton: <SettingsLink path="/web-search" onLeave={onLeave} />,
        OpenDocumentParserSettingButton: <SettingsLink path="/document-parser" onLeave={onLeave} />,
        OpenMorePlanButton: <SettingsLink path="/parlane-ai" onLeave={onLeave} />,
        LinkToHomePage: <OutwardLink page={addresses.siteOrigin} />,
        LinkToAdvancedFileProcessing: <OutwardLink page={getHelpPage('advanced_file_processing', trackingSource)} />,
        LinkToAdvancedUrlProcessing: <OutwardLink page={getHelpPage('advanced_url_processing', trackingSource)} />,
      }}
    />
  )
}

interface ParlaneAIErrorMessageProps {
  errorCode: number
  /** The display name of the model that failed. */
  model?: string
  trackingSource?: string
}

/** What the hosted service's error means and what can be done about it; nothing for a code that nobody knows. */
export function ParlaneAIErrorMessage(props: ParlaneAIErrorMessageProps) {
  const { errorCode, model = '', trackingSource = 'msg_error' } = props
  const text = ParlaneAIAPIError.getDetail(errorCode)?.i18nKey
  if (!text) return null
  return <HostedErrorText text={text} model={model} trackingSource={trackingSource} settingsLink={<SettingsLink />} />
}

const PlainWords = ({ children }: { children?: ReactNode }) => children

/** A button, since the browser shows the address of a link wherever the pointer rests. */
function OutwardLink({ page, children }: { page: string; children?: ReactNode }) {
  return (
    <Anchor inherit component="button" type="button" role="link" onClick={() => platform.openLink(page)}>
      {children}
    </Anchor>
  )
}
