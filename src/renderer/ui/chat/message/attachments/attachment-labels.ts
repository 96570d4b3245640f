// How the cards of files and links put what they know into words.
import type { MessageFile } from '../../../../../shared/session/message'
import type { PlainTextKey } from '../../../../locales/text-keys'
import type { Translate } from '../../../../locales/translate'

/** A message shows this many before people ask for all of them. */
export const COLLAPSED_MAX = 4

const LONG_MILLISECONDS = 30_000

/** With two decimals, so that two versions of a file can be told apart: "1.50 KB". */
export function formatAttachmentSize(bytes: number | undefined): string {
  if (bytes === undefined) return ''
  if (bytes < 1024) return `${bytes} B`
  const kilobytes = bytes / 1024
  return kilobytes < 1024 ? `${kilobytes.toFixed(2)} KB` : `${(kilobytes / 1024).toFixed(2)} MB`
}

/** By the ending of the name, or else by the media type. */
export function getFileTypeLabel(filename: string, fileType = ''): string {
  const label = filename.split('.').at(-1) || fileType.split('/').at(-1) || fileType
  return label.toUpperCase()
}

const PARSERS = new Map([
  ['parlane-ai', 'ParlaneAI'],
  ['mineru', 'MinerU'],
])

/** Who read the file; nothing for a parser that nobody knows. */
export function getParserDisplayName(parserType: string | undefined, t: Translate): string | undefined {
  if (parserType === 'local') return t('Parser: Local')
  const parser = PARSERS.get(parserType ?? '')
  return parser && t('Parser: {{parser}}', { parser })
}

/** The same, and that it cost nothing. */
export function getParserTypeLabel(parserType: string | undefined, t: Translate): string | undefined {
  const cost = parserType === 'local' ? t('No points consumed') : undefined
  return joinLabels([getParserDisplayName(parserType, t), cost]) || undefined
}

export const joinLabels = (labels: readonly (string | undefined)[]) => labels.filter(Boolean).join(' · ')

type IndexingStage = MessageFile['sessionAttachmentIndexingStage']

const STAGES: Record<NonNullable<IndexingStage>, PlainTextKey> = {
  queued: 'Queued',
  chunking: 'Preparing',
  embedding: 'Indexing',
  finalizing: 'Finishing',
  ready: 'Indexed',
}

export function getIndexingStageLabel(stage: IndexingStage, t: Translate): string {
  return t(stage ? STAGES[stage] : 'Indexing')
}

/** In percent; nothing while nobody knows how much there is to do. */
export function getProgressValue(embeddedChunks: number | undefined, totalChunks = 0): number | undefined {
  if (totalChunks <= 0 || embeddedChunks === undefined) return undefined
  return Math.min(100, Math.max(0, Math.round((embeddedChunks / totalChunks) * 100)))
}

export function isTakingLong(startedAt: number | undefined): boolean {
  return Boolean(startedAt) && Date.now() - Number(startedAt) > LONG_MILLISECONDS
}
