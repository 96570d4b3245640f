/*
 * Shows a failed reply as an alert: the explanation, the buttons that may help, the request ids
 * and the text that was reported. MessageErrTips resolves the message into a presentation once,
 * and everything below it reads from that. The reported text keeps two states of its own, whether
 * it is unfolded and whether it is translated. Both belong to the view: the message itself is not
 * changed by folding, translating or copying.
 */
import { ActionIcon, Button } from '@mantine/core'
import { IconCheck, IconCopy, IconLanguage, IconReload, IconSettings } from '@tabler/icons-react'
import { useMemo, useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { useLanguage } from '../../../../platform/settings/current-settings'
import { settingsNavigation } from '../../../../platform/ui-state/settings-navigation'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { FoldMark } from '../../../render/components/fold-mark'
import { useCopied } from '../../../render/components/use-copied'
import { TestId } from '../../../test-ids'
import { type MessageErrorPresentation, resolveMessageErrorPresentation } from './error-presentation'
import { getTruncatedText, shouldTruncate } from './error-text'
import { ErrorTip } from './error-tip'
import { translateAnswer } from './translate-answer'

interface MessageErrTipsProps {
  msg: Message
  /**
   * Without this there is no Retry button.
   */
  onRetry?(): void
  /** The bubble around it has the colours of an error already. */
  isBubbleLayout?: boolean
}

/** Why a reply failed, and what can be done about it; nothing for a reply that did not fail. */
export function MessageErrTips({ msg, ...others }: MessageErrTipsProps) {
  // Recomputed only when msg is another object, so a message must be replaced and not changed in
  // place. The hook stands before the condition because hooks have to run on every render.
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
  // Outside a bubble the alert draws its own frame and background. The row of buttons hides itself
  // when it is empty, so that its gap leaves no hole. The reported text is left out for
  // known-parlane-api, where the explanation has to be enough.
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
  // A missing status becomes 0, which is not in the list. So 403 brings the Settings button, while
  // 500 or no status does not.
  return presentation.kind === 'api' && [401, 403].includes(presentation.httpStatusCode ?? 0)
}

function getProviderPath(presentation: MessageErrorPresentation): string {
  // The check of the kind comes first because providerId exists only on some members of the union.
  return presentation.kind === 'api' && presentation.providerId ? `/provider/${presentation.providerId}` : '/provider'
}

/** What the service reported. A long text is unfolded by a click on it. */
export function ReportedText({ text }: { text: string }) {
  const t = useTranslate()
  const language = useLanguage()
  const [isExpanded, setExpanded] = useState(false)
  const { translation, isTranslating, toggleTranslation } = useTranslation(text)
  const shown = translation ?? text
  // Measured on the original and not on what is shown, so the fold button does not come and go
  // with the translation.
  const isLong = shouldTruncate(text)
  const toggle = () => setExpanded(!isExpanded)
  const toggleUnlessSelecting = () => {
    // Selecting text by dragging ends in a click as well. Only a selection that really holds
    // something stops the fold, so that people can mark and copy a part; no selection at all
    // counts as a plain click.
    if (isLong && getSelection()?.isCollapsed !== false) toggle()
  }
  // The original is laid out from left to right even in a right-to-left interface, while a
  // translation takes its direction from its own letters. The copy button gets the whole of what
  // is shown, also while only the beginning is visible.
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
        dir={translation ? 'auto' : 'ltr'}
        className={`min-w-0 flex-1 font-mono whitespace-pre-wrap wrap-anywhere select-text ${isLong ? 'cursor-pointer' : ''}`.trim()}
        onClick={toggleUnlessSelecting}
      >
        {isExpanded ? shown : getTruncatedText(shown)}
      </div>
      {language !== 'en' && (
        <TranslateButton
          isTranslated={translation !== undefined}
          isTranslating={isTranslating}
          onClick={() => {
            // A short original has no fold button. Its translation may still be over the limit,
            // and would then be cut with no way to open it.
            setExpanded(true)
            void toggleTranslation()
          }}
        />
      )}
      <CopyButton text={shown} />
    </div>
  )
}

/** A translation is shown only for the text and in the language that it was made for. */
function useTranslation(text: string) {
  const language = useLanguage()
  const [kept, keep] = useState<{ text: string; language: string; translation: string }>()
  const [isTranslating, setTranslating] = useState(false)
  // Derived on each render instead of being cleared by an effect: a new text or language makes the
  // kept translation fall away at once.
  const translation = kept?.text === text && kept.language === language ? kept.translation : undefined
  const toggleTranslation = async () => {
    // A second click drops the translation, so showing it again means asking for it again.
    if (translation !== undefined) return keep(undefined)
    setTranslating(true)
    const found = await translateAnswer(text)
    // Nothing is kept when the translation equals the answer. The text and language are those from
    // the time of the click, so a result that arrives after a change is stored but not shown.
    if (found) keep({ text, language, translation: found })
    setTranslating(false)
  }
  return { translation, isTranslating, toggleTranslation }
}

interface TranslateButtonProps {
  isTranslated: boolean
  isTranslating: boolean
  onClick: () => void
}

function TranslateButton({ isTranslated, isTranslating, onClick }: TranslateButtonProps) {
  const t = useTranslate()
  // The same words serve as tooltip and as accessible name, since the button holds only an icon.
  const label = t(isTranslated ? 'Show original' : 'Translate')
  return (
    <AppTooltip label={label} openDelay={1000}>
      <ActionIcon size={22} my={-2} aria-label={label} loading={isTranslating} onClick={onClick}>
        <IconLanguage size={14} />
      </ActionIcon>
    </AppTooltip>
  )
}

/**
 * Only the icon tells that the copy was made; the label remains "Copy".
 */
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
