// What a reply is busy with while there is nothing of it to read yet.
import { Anchor, Loader } from '@mantine/core'
import { IconLoader2 } from '@tabler/icons-react'
import { useAtomValue } from 'jotai'
import type { ReactNode } from 'react'
import type { MessageStatusEntry } from '../../../../../shared/session/message'
import { RichText } from '../../../../locales/rich-text'
import { type Translate, useTranslate } from '../../../../locales/translate'
import { remoteConfigAtom } from '../../../../platform/ui-state/remote-config'
import { getHelpPage, type HelpPage } from '../../../render/error-notices/help-pages'
import { getToolName } from '../tool-calls/tool-name'

/**
 * Picks one member out of the union, so the fields used below, progress among them, follow the
 * message type when it changes.
 */
type PreparingToolCall = Extract<MessageStatusEntry, { type: 'preparing_tool_call' }>

/**
 * A message without statuses draws nothing, thanks to the empty default.
 */
export function MessageStatuses({ statuses = [] }: { statuses?: readonly MessageStatusEntry[] }) {
  // biome-ignore lint/suspicious/noArrayIndexKey: an entry is nothing but its place
  return statuses.map((status, index) => <MessageStatus key={index} status={status} />)
}

export function MessageStatus({ status }: { status: MessageStatusEntry }) {
  const t = useTranslate()
  // The type selects the view, and within each case TypeScript knows the entry's own fields. A new
  // type of entry needs its own case here.
  switch (status.type) {
    // The sentence with the link is passed along whatever the mode; ReadingStatus decides whether
    // it appears.
    case 'sending_file':
      return (
        <ReadingStatus label={t('Reading file...')} mode={status.mode}>
          <RichText
            text="Due to local processing limitations, <Link>ParlaneAI Service</Link> is recommended for enhanced document processing capabilities and better results."
            elements={{ Link: <HelpLink page="advanced_file_processing" /> }}
          />
        </ReadingStatus>
      )
    // Same shape as for a file, but with a hint about dynamic pages and a link to another help
    // page.
    case 'loading_webpage':
      return (
        <ReadingStatus label={t('Loading webpage...')} mode={status.mode}>
          <RichText
            text="Due to local processing limitations, <Link>ParlaneAI Service</Link> is recommended to enhance webpage parsing capabilities, especially for dynamic pages."
            elements={{ Link: <HelpLink page="advanced_url_processing" /> }}
          />
        </ReadingStatus>
      )
    case 'retrying':
      return <RetryingIndicator attempt={status.attempt} maxAttempts={status.maxAttempts} />
    case 'preparing_tool_call':
      return <PreparingToolCallStatus status={status} />
  }
}

interface ReadingStatusProps {
  label: string
  /**
   * Without a mode the bubble holds the label alone.
   */
  mode?: 'local' | 'advanced'
  /** Names a better way, where this machine reads by itself and the service wants to be mentioned. */
  children: ReactNode
}

function ReadingStatus({ label, mode, children }: ReadingStatusProps) {
  const t = useTranslate()
  // Read through an atom, so the hint comes or goes when the remote configuration changes.
  const isServiceFirst = useAtomValue(remoteConfigAtom).setting_parlaneai_first
  // Mode "local" adds "Local Mode" to the bubble, and the hint beneath it if the configuration
  // asks for it. Mode "advanced" adds only its own line and never the hint.
  return (
    <>
      <LoadingBubble>
        {label}
        {mode && <small className="block font-normal">{t(mode === 'local' ? 'Local Mode' : 'Advanced Mode')}</small>}
      </LoadingBubble>
      {mode === 'local' && isServiceFirst && <p className="text-xs text-tint-tertiary">{children}</p>}
    </>
  )
}

/** Its words come from the text around it. */
function HelpLink({ page, children }: { page: HelpPage; children?: ReactNode }) {
  // The link takes its font from the sentence it stands in and opens apart from the app's own
  // page, so the chat stays where it is.
  return (
    <Anchor inherit href={getHelpPage(page, 'message_status')} target="_blank" rel="noreferrer">
      {children}
    </Anchor>
  )
}

/**
 * As wide as its content. The pulse stops for those who ask their system for reduced motion.
 */
function LoadingBubble({ children }: { children: ReactNode }) {
  return (
    <div className="flex w-fit animate-pulse items-center gap-2 rounded-md bg-wash-brand px-3 py-2 font-semibold text-tint-brand motion-reduce:animate-none">
      <Loader size={18} color="parlane-brand" />
      <span>{children}</span>
    </div>
  )
}

/**
 * Both numbers are shown as they come: attempt 2 of 5 reads "Retrying 2/5".
 */
function RetryingIndicator({ attempt, maxAttempts }: { attempt: number; maxAttempts: number }) {
  const t = useTranslate()
  return (
    <p className="flex items-center gap-2 text-sm text-tint-secondary">
      <Loader size={14} color="parlane-secondary" />
      {t('Retrying {{attempt}}/{{maxAttempts}}', { attempt, maxAttempts })}
    </p>
  )
}

/** The model is writing down what it wants a tool to do. */
export function PreparingToolCallStatus({ status: { toolName, progress } }: { status: PreparingToolCall }) {
  const t = useTranslate()
  // The name of the tool may not be known yet; a general label stands in until it is.
  const label = toolName
    ? t('Preparing {{tool}}', { tool: getToolName(toolName, undefined, t) })
    : t('Preparing tool call')
  // Undefined until progress is reported, and then the label stands without the dot. With 12 lines
  // written, the label is followed by "· 12 lines".
  const written = formatPreparingProgress(progress, t)
  return (
    <p className="flex items-center gap-2 text-sm text-tint-secondary">
      <IconLoader2 size={13} className="shrink-0 animate-spin" />
      <span className="truncate">{written ? `${label} · ${written}` : label}</span>
    </p>
  )
}

export function formatPreparingProgress(progress: PreparingToolCall['progress'], t: Translate): string | undefined {
  // Tests for the object and not its value, so a progress of 0 is still written out.
  if (!progress) return undefined
  // Lines go through the translation with their count. Any other kind is taken as kilobytes with
  // one decimal: 12.34 becomes "12.3 KB".
  return progress.kind === 'lines' ? t('{{count}} lines', { count: progress.value }) : `${progress.value.toFixed(1)} KB`
}
