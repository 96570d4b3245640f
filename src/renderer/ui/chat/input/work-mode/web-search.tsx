/*
 * Shows and changes how a chat searches the web: a switch turns the search on or off, a page picks
 * the provider, and a summary and a notice tell what still has to be set up. Being on belongs to
 * the chat, or to a default while the chat does not exist yet; the provider is part of the
 * settings and so the same for all chats. useWebSearch brings both together for the row, and
 * whatever lacks its setup leads through leaveForSetup to the matching settings page.
 */
import { Button, Switch } from '@mantine/core'
import { IconAlertTriangle, IconArrowRight } from '@tabler/icons-react'
import {
  getWebSearchSetupIssue,
  WEB_SEARCH_PROVIDERS,
  type WebSearchSetupIssue,
} from '../../../../core/settings/web-search-setup'
import { chooseWebBrowsing, resolveWebBrowsingMode } from '../../../../engine/actions/web-browsing'
import { useTranslate } from '../../../../locales/translate'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { setSettings, useSettingsStore } from '../../../../platform/settings/current-settings'
import { NEW_SESSION, useUIStore } from '../../../../platform/ui-state/ui-store'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { TestId } from '../../../test-ids'
import { runAction } from '../../message/message-actions/run-action'
import { Choice } from './choice'
import { leaveForSettings, type PanelChat } from './panel-chat'

/** Whether a chat searches the web, and what keeps it from that. */
export function useWebSearch({ sessionId, model }: Pick<PanelChat, 'sessionId' | 'model'>) {
  const isNew = sessionId === NEW_SESSION
  // A new chat has no session to read, so the hook gets undefined. It is still called, as React
  // needs the same hooks in every render.
  const ofChat = useSessionPart(isNew ? undefined : sessionId, ({ settings }) => settings?.webBrowsing)
  const ofNewChat = useUIStore(ui => ui.newSessionWebBrowsingDefault)
  // The chat's own value may be undefined, when it has no settings or no choice in them. What that
  // means is left to resolveWebBrowsingMode, which also gets the model's provider.
  const isOn = resolveWebBrowsingMode({ provider: model?.provider, webBrowsing: isNew ? ofNewChat : ofChat })
  // Looked for only while the search is on. An issue therefore implies `isOn`, and the notice
  // needs no check of its own.
  const issue = useSettingsStore(({ extension, serviceKey }) =>
    isOn ? getWebSearchSetupIssue({ ...extension.webSearch, serviceKey }) : undefined,
  )
  return { isOn, issue }
}

export function WebSearchSummary({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { isOn, issue } = useWebSearch(chat)
  const provider = useSettingsStore(({ extension }) => extension.webSearch.provider)
  if (!isOn) return null
  // Undefined for a provider that is not in the list; the summary then has no text unless there is
  // an issue.
  const label = WEB_SEARCH_PROVIDERS.find(({ value }) => value === provider)?.label
  const problem = issue === 'parlane-ai-sign-in' ? t('Sign in required') : t('Setup required')
  return (
    <span data-problem={issue && true} className={`truncate text-xs ${issue ? '' : 'text-tint-tertiary'}`}>
      {issue ? problem : label}
    </span>
  )
}

export function WebSearchSwitch({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { isOn } = useWebSearch(chat)
  const choose = (next: boolean) => {
    const { sessionId, model, status } = chat
    // Counted before the choice is stored, so a click is tracked even if storing it fails.
    trackingEvent('web_search_click', next ? 'on' : 'off', { ...model, ...status })
    runAction(() => chooseWebBrowsing(sessionId, next))()
  }
  return (
    <Switch
      aria-label={t('Web Search')}
      checked={isOn}
      data-testid={TestId.chat.webSearchToggle}
      onChange={event => choose(event.currentTarget.checked)}
    />
  )
}

/** What people have to do before the search that they have switched on can run. */
export function WebSearchNotice({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { issue } = useWebSearch(chat)
  if (!issue) return null
  // Signing in is the one issue with words and a settings page of its own; any other gets the
  // general text and leads to the Web Search settings.
  const needsSignIn = issue === 'parlane-ai-sign-in'
  return (
    <div className="mx-2 mb-1 flex gap-2 rounded-md bg-wash-error p-2 text-xs text-tint-error">
      <IconAlertTriangle size={16} className="shrink-0" aria-hidden />
      <div>
        <p>
          {needsSignIn
            ? t('ParlaneAI Search needs sign-in. Web Search will be skipped while this setting is on.')
            : t('The selected Web Search provider needs to be configured before it can run.')}
        </p>
        <Button
          size="compact-xs"
          variant="transparent"
          color="parlane-error"
          className="mt-1 px-0 underline"
          rightSection={<IconArrowRight size={12} className="rtl:-scale-x-100" />}
          onClick={() => leaveForSetup(chat, issue)}
        >
          {needsSignIn ? t('Sign in to ParlaneAI') : t('Open Web Search settings')}
        </Button>
      </div>
    </div>
  )
}

const leaveForSetup = (chat: PanelChat, issue: WebSearchSetupIssue) =>
  leaveForSettings(chat, issue === 'parlane-ai-sign-in' ? '/parlane-ai' : '/web-search')

/** Chooses what searches. One that still lacks something leads to where people can enter it. */
export function WebSearchPage({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const webSearch = useSettingsStore(({ extension }) => extension.webSearch)
  const serviceKey = useSettingsStore(settings => settings.serviceKey)
  return WEB_SEARCH_PROVIDERS.map(({ value: provider, label }) => {
    // Checks each provider as if it were the chosen one, with the other settings unchanged. If the
    // first is ready and in use while the second lacks something, only the second is dimmed.
    const issue = getWebSearchSetupIssue({ ...webSearch, provider, serviceKey })
    const choose = () =>
      setSettings(draft => {
        draft.extension.webSearch.provider = provider
      })
    // A provider with an issue can still be pressed, but that opens the settings and leaves the
    // choice as it was. The mark for the chosen one doesn't depend on this, so a provider can be
    // both chosen and dimmed.
    return (
      <AppTooltip key={provider} label={t('Configure in Settings')} disabled={!issue}>
        <Choice
          title={label}
          isChosen={provider === webSearch.provider}
          className={issue && 'text-tint-tertiary'}
          onClick={issue ? () => leaveForSetup(chat, issue) : choose}
        />
      </AppTooltip>
    )
  })
}
