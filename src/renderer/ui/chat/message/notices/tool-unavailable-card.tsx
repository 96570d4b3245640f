/*
 * Tells people that a tool did not run and what they can do. One flag, needsSignIn, chooses
 * between two versions: a sign-in text with two buttons into the settings, or a general title with
 * the explanation that belongs to the error code.
 */
import { Button } from '@mantine/core'
import { IconAlertCircle, IconArrowUpRight, IconWorldOff } from '@tabler/icons-react'
import { ParlaneAIAPIError } from '../../../../../shared/errors/hosted-service-errors'
import { useTranslate } from '../../../../locales/translate'
import { settingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import { ParlaneAIErrorMessage } from '../../../render/error-notices/hosted-error-text'

/**
 * Read from the shared error table, so the card follows if the code changes there.
 */
const SIGN_IN_REQUIRED = ParlaneAIAPIError.codeNameMap.search_sign_in_required.code
/**
 * Decides about the icon alone; the sign-in text has its own, narrower condition.
 */
const WEB_TOOLS = new Set(['web_search', 'parse_link'])

interface ToolUnavailableCardProps {
  /** What people call the tool. */
  toolLabel: string
  /**
   * Compared with exact names, whereas toolLabel is just put into the title.
   */
  toolName: string
  errorCode: number
}

/** A tool did not run, and people can do something about it. */
export function ToolUnavailableCard({ toolLabel, toolName, errorCode }: ToolUnavailableCardProps) {
  const t = useTranslate()
  // Both halves must hold. web_search with the sign-in code gets the sign-in text; parse_link with
  // the same code gets "could not run" and the text for that code.
  const needsSignIn = toolName === 'web_search' && errorCode === SIGN_IN_REQUIRED
  // The capital letter matters: JSX would take a lowercase name for an HTML element.
  const Icon = WEB_TOOLS.has(toolName) ? IconWorldOff : IconAlertCircle
  return (
    <div role="status" className="flex gap-3 rounded-md border border-line p-3 text-sm max-sm:flex-col">
      <span className="grid size-8 shrink-0 place-items-center rounded-full bg-wash-error text-tint-error">
        <Icon size={18} aria-hidden />
      </span>
      <div className="min-w-0 flex-1">
        <p className="font-semibold wrap-anywhere">
          {needsSignIn
            ? t('Web Search was not run: sign in to use ParlaneAI Search')
            : t('{{tool}} could not run', { tool: toolLabel })}
        </p>
        <div className="mt-0.5 wrap-anywhere text-tint-tertiary">
          {needsSignIn ? (
            t(
              'ParlaneAI Search is built in and does not require an API key. Sign in to use web search and webpage reading. No web results were used in this response.',
            )
          ) : (
            <ParlaneAIErrorMessage errorCode={errorCode} trackingSource="msg_tool_error" />
          )}
        </div>
        {needsSignIn && (
          <div className="mt-3 flex gap-2 max-sm:flex-col">
            <Button
              rightSection={<IconArrowUpRight size={16} />}
              onClick={() => settingsNavigation.navigateToSettings('/parlane-ai')}
            >
              {t('Sign in to ParlaneAI')}
            </Button>
            <Button variant="default" onClick={() => settingsNavigation.navigateToSettings('/web-search')}>
              {t('Web Search settings')}
            </Button>
          </div>
        )}
      </div>
    </div>
  )
}
