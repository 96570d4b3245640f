/*
 * Turns one file of a draft into a card, bringing together what came of reading it and how its
 * indexing goes. The draft's status speaks for the reading; after that the values from
 * `useIndexing` decide for a file that is searched instead of sent whole. `describeProgress`
 * reduces both to what the card shows, and the chip adds what a click opens. The two imports
 * without names run for their effect alone, so they must not be dropped as unused.
 */
import { useEffect, useRef } from 'react'
import { type Translate, useTranslate } from '../../../../locales/translate'
import type { DraftFile, PreprocessedFile } from '../../../../platform/ui-state/draft-files'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import '../../../render/components/dialogs/content-viewer'
import '../../../render/error-notices/file-parse-error'
import {
  getIndexingStageLabel,
  getParserTypeLabel,
  getProgressValue,
  isTakingLong,
  joinLabels,
} from './attachment-labels'
import { FileMiniCard, type FileMiniCardProps } from './file-mini-card'
import { useIndexing } from './use-indexing'

/** The card of a file in a draft. It opens the text that was read, or says why there is none. */
export function FileChip({ draftFile, onDelete }: { draftFile: DraftFile; onDelete: () => void }) {
  const t = useTranslate()
  const { file, status, prepared } = draftFile
  const { content, storageKey, parserType } = prepared ?? {}
  // Hooks have to run on each render, so a file without a result yet is passed as an empty object
  // instead of being skipped.
  const indexing = useIndexing(prepared ?? {})
  // An error from reading goes before one from indexing. The same value scrolls the card into view
  // and opens the explanation.
  const error = prepared?.error ?? indexing.sessionAttachmentError
  const card = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Until it is taken out nothing can be sent, so it must not fail out of sight.
    if (error) card.current?.scrollIntoView({ block: 'nearest' })
  }, [error])
  const showText = () => {
    const parser = getParserTypeLabel(parserType, t)
    void openDialog('content-viewer', {
      title: t('{{label}}: {{value}}', { label: t('File Content'), value: file.name }),
      content,
      storageKey,
      metadata: parser ? [{ value: parser }] : [],
    })
  }
  // Of props with the same name the later one wins, so what `describeProgress` returns must stay
  // behind the spread of `indexing`.
  return (
    <FileMiniCard
      ref={card}
      name={file.name}
      parserType={parserType}
      errorMessage={error}
      {...indexing}
      {...describeProgress(status, { ...prepared, ...indexing }, t)}
      onErrorClick={
        error ? () => void openDialog('file-parse-error', { errorCode: error, fileName: file.name }) : undefined
      }
      onPreviewClick={storageKey ? showText : undefined}
      onDelete={onDelete}
    />
  )
}

type Progress = Pick<FileMiniCardProps, 'status' | 'statusText' | 'progressValue' | 'isTakingLong'>

/** First a file is read; a large one is then indexed as well. */
function describeProgress(
  status: DraftFile['status'],
  file: Partial<PreprocessedFile> & ReturnType<typeof useIndexing>,
  t: Translate,
): Progress {
  if (status === 'processing') return { status, statusText: t('Preparing') }
  // A file that isn't searched has nothing to wait for after reading, and one that couldn't be
  // read never gets to indexing. Both keep the draft's own status, and the card finds the words.
  if (file.ragMode !== 'session-retrieval' || file.error) return { status }

  // The zeros serve the count of a failed file: 3 of 10 reads "Indexing failed · 3/10 chunks", and
  // with a total of 0 the count is left out.
  const { sessionAttachmentEmbeddedChunks: embedded = 0, sessionAttachmentTotalChunks: total = 0 } = file
  switch (file.sessionAttachmentIndexStatus) {
    case 'ready':
      return { status: 'completed' }
    case 'failed': {
      const chunks = total > 0 ? `${embedded}/${total} ${t('chunks')}` : undefined
      return { status: 'error', statusText: joinLabels([t('Indexing failed'), chunks]) }
    }
    // Also covers a file whose index status isn't known yet. With 1 of 3 chunks done and a start
    // 31 seconds ago it reads "Still indexing · 33%". The clock is read while rendering, so the
    // wording changes with the first render after the limit.
    default: {
      const isLong = isTakingLong(file.sessionAttachmentProcessingStartedAt)
      const stage = isLong ? t('Still indexing') : getIndexingStageLabel(file.sessionAttachmentIndexingStage, t)
      // Takes the raw number instead of `embedded`, so that an unknown count shows no percentage
      // rather than 0%.
      const progressValue = getProgressValue(file.sessionAttachmentEmbeddedChunks, total)
      const statusText = joinLabels([stage, progressValue === undefined ? undefined : `${progressValue}%`])
      return { status: 'processing', statusText, progressValue, isTakingLong: isLong }
    }
  }
}
