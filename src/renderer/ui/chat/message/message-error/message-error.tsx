import { ActionIcon, Button } from '@mantine/core'
import { IconCheck, IconCopy, IconReload, IconSettings } from '@tabler/icons-react'
import { useMemo, useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { settingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { FoldMark } from '../../../render/components/fold-mark'
import { useCopied } from '../../../render/components/use-copied'
import { TestId } from '../../../test-ids'
import { type MessageErrorPresentation, resolveMessageErrorPresentation } from './error-presentation'
import { getTruncatedText, shouldTruncate } from './error-text'
import { ErrorTip } from './error-tip'

interface MessageErrTipsProps {
  msg: Message
  onRetry?(): void
  /** The bubble around it has the colours of an error already. */
  isBubbleLayout?: boolean
}

/** Why a reply failed, and what can be done about it; nothing for a reply that did not fail. */
export function MessageErrTips({ msg, ...others }: MessageErrTipsProps) {
  const presentation = useMemo(() => resolveMessageErrorPresentation(msg), [msg])
  return msg.error ? <GenericMessageError msg={msg} presentation={presentation} {...others} /> : null
}

function GenericMessageError({
  msg,
  presentation,
  onRetry,
  isBubbleLayout = false,
}: MessageErrTipsProps & { presentation: MessageErrorPresentation }) {
  const t = useTranslate()
  const { kind, errorMessage, requestId } = presentation
  return (
    <div
      role="alert"
      data-testid={TestId.message.errorTips}
      className={`flex flex-col items-start gap-2 text-sm ${isBubbleLayout ? '' : 'rounded-md border border-tint-error/30 bg-wash-error p-3'}`}
    >
      <div className="font-semibold wrap-anywhere text-tint-error">
        <ErrorTip presentation={presentation} model={msg.model} />
      </div>
      <div className="flex flex-wrap gap-2 empty:hidden">
        {onRetry && (
          <Button
            size="compact-sm"
            variant="default"
            leftSection={<IconReload size={15} aria-hidden />}
            data-testid={TestId.message.errorRetry}
            onClick={onRetry}
          >
            {t('Retry')}
          </Button>
        )}
        {isRefused(presentation) && (
          <Button
            size="compact-sm"
            variant="default"
            leftSection={<IconSettings size={15} aria-hidden />}
            onClick={() => settingsNavigation.navigateToSettings(getProviderPath(presentation))}
          >
            {t('Settings')}
          </Button>
        )}
      </div>
      {requestId && (
        <p className="text-xs wrap-anywhere text-tint-secondary select-text">
          {t('Request ID: {{requestId}}', { requestId })}
        </p>
      )}
      {kind !== 'known-parlane-api' && errorMessage && <ReportedText text={errorMessage} />}
    </div>
  )
}

/** The key is missing or wrong, or not allowed to do this: trying again helps only after a visit to the settings. */
function isRefused(presentation: MessageErrorPresentation): boolean {
  return presentation.kind === 'api' && [401, 403].includes(presentation.httpStatusCode ?? 0)
}

function getProviderPath(presentation: MessageErrorPresentation): string {
  return presentation.kind === 'api' && presentation.providerId ? `/provider/${presentation.providerId}` : '/provider'
}

/** What the service reported. A long text is unfolded by a click on it. */
export function ReportedText({ text }: { text: string }) {
  const t = useTranslate()
  const [isExpanded, setExpanded] = useState(false)
  const isLong = shouldTruncate(text)
  const toggle = () => setExpanded(!isExpanded)
  const toggleUnlessSelecting = () => {
    if (isLong && getSelection()?.isCollapsed !== false) toggle()
  }
  return (
    <div className="flex w-full items-start gap-1.5 rounded-sm bg-background-hover px-2 py-1.5 text-xs text-tint-secondary">
      {isLong && (
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-label={t(isExpanded ? 'Collapse' : 'Expand')}
          className="rounded-xs py-px"
          onClick={toggle}
        >
          <FoldMark isOpen={isExpanded} />
        </button>
      )}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only a larger target for the button beside it */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
      <div
        dir="ltr"
        className={`min-w-0 flex-1 font-mono whitespace-pre-wrap wrap-anywhere select-text ${isLong ? 'cursor-pointer' : ''}`.trim()}
        onClick={toggleUnlessSelecting}
      >
        {isExpanded ? text : getTruncatedText(text)}
      </div>
      <CopyButton text={text} />
    </div>
  )
}

function CopyButton({ text }: { text: string }) {
  const t = useTranslate()
  const { copied, copy } = useCopied(text)
  return (
    <AppTooltip label={t('Copy')} openDelay={1000}>
      <ActionIcon size={22} my={-2} aria-label={t('Copy')} onClick={() => void copy()}>
        {copied ? <IconCheck size={14} className="text-tint-success" /> : <IconCopy size={14} />}
      </ActionIcon>
    </AppTooltip>
  )
}
