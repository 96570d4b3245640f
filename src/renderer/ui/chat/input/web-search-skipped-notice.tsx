/*
 * Shows a warning in a chat whose web search failed for want of a sign-in and which has continued
 * since. Three things must hold together: nobody has closed it for this chat, the settings still
 * call for the sign-in, and the messages hold such a failure while the latest one is something
 * else. Settings and messages are read through hooks, so the notice goes by itself once they no
 * longer fit.
 */
import { Button } from '@mantine/core'
import { IconAlertTriangle } from '@tabler/icons-react'
import { useState } from 'react'
import { ParlaneAIAPIError } from '../../../../shared/errors/hosted-service-errors'
import type { Message } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { getWebSearchSetupIssue } from '../../../core/settings/web-search-setup'
import { useTranslate } from '../../../locales/translate'
import { useSessionPart } from '../../../platform/session-cache/use-session-part'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { InputNotice } from '../message/notices/input-notice'

const SIGN_IN_REQUIRED = ParlaneAIAPIError.codeNameMap.search_sign_in_required.code

/** Chats in which nobody wants to read it again before the next start. */
const dismissed = new Set<string>()

/** Says that the model can't search the web, once it has gone on without. */
export function WebSearchSkippedNotice({ sessionId }: { sessionId: string }) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  // The set is read on mounting, so a chat in which the notice was closed stays without it when it
  // is mounted again.
  const [isDismissed, setDismissed] = useState(() => dismissed.has(sessionId))
  const needsSignIn = useSettingsStore(({ extension, serviceKey }) => {
    return getWebSearchSetupIssue({ ...extension.webSearch, serviceKey }) === 'parlane-ai-sign-in'
  })
  const hasSkippedSearch = useSessionPart(sessionId, wentOnWithoutSearch)
  if (isDismissed || !needsSignIn || !hasSkippedSearch) return null
  return (
    <InputNotice
      tone="warning"
      icon={<IconAlertTriangle size={16} className="text-tint-warning" />}
      actions={
        <>
          <Button
            size="compact-sm"
            variant="default"
            onClick={() => settingsNavigation.navigateToSettings('/parlane-ai')}
          >
            {isSmall ? t('Sign in') : t('Sign in to ParlaneAI')}
          </Button>
          {!isSmall && (
            <Button
              size="compact-sm"
              variant="default"
              onClick={() => settingsNavigation.navigateToSettings('/web-search')}
            >
              {t('Web Search settings')}
            </Button>
          )}
        </>
      }
      dismissLabel={t('Close')}
      onDismiss={() => {
        // Both steps are needed: React doesn't watch the set, and the state is lost on unmounting.
        dismissed.add(sessionId)
        setDismissed(true)
      }}
    >
      <p role="status" className="truncate text-tint-warning">
        {isSmall
          ? t('Web Search was skipped: sign in to ParlaneAI')
          : t(
              'Web Search was skipped because ParlaneAI requires sign-in. Future searches in this chat will fail until you sign in or change providers.',
            )}
      </p>
    </InputNotice>
  )
}

/** The failed search itself says what is wrong, so there is more to say only when the chat has gone on. */
function wentOnWithoutSearch({ messages }: Session): boolean {
  // Passes over messages that don't carry the conversation on. When a summary follows a failed
  // search, the latest is still the search and the result is false; when a question follows, it is
  // true.
  const latest = messages.findLast(
    ({ role, isForkMarker, isSummary }) => role !== 'system' && !isForkMarker && !isSummary,
  )
  // A chat with no message that counts has no latest one and gives false. The failure may lie any
  // number of messages back.
  return latest !== undefined && !hasHostedSearchSignInFailure(latest) && messages.some(hasHostedSearchSignInFailure)
}

/**
 * The test for an object has to come before the one for the key, because the "in" operator throws
 * on a primitive such as a plain text result.
 */
function hasHostedSearchSignInFailure({ contentParts }: Message): boolean {
  return contentParts.some(
    part =>
      part.type === 'tool-call' &&
      part.toolName === 'web_search' &&
      part.state === 'error' &&
      part.result instanceof Object &&
      'errorCode' in part.result &&
      part.result.errorCode === SIGN_IN_REQUIRED,
  )
}
