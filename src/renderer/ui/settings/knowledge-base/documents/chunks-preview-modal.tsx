/*
 * Shows the beginning of a knowledge base file as the chunks it was split into. The hook keeps the
 * chosen file and whether the dialog is open, for whoever renders the modal. The modal's content
 * asks the knowledge base controller for the first chunks by their index and draws a card for
 * each. A loader fills the wait, a failure offers another try, and an empty result advises people
 * to convert the file.
 */
import { Loader } from '@mantine/core'
import { useQuery } from '@tanstack/react-query'
import { range } from 'es-toolkit'
import { useCallback, useState } from 'react'
import type { KnowledgeBaseChunk, KnowledgeBaseFile } from '../../../../../shared/knowledge-base/requests'
import { useTranslate } from '../../../../locales/translate'
import { platform } from '../../../../platform/desktop/platform'
import { AdaptiveModal } from '../../../render/components/adaptive-modal'
import { LoadFailure } from '../../controls/load-failure'

const MAX_CHUNKS = 5
/** Characters of each. */
const MAX_LENGTH = 300

/** The file stays chosen while its dialog fades away. */
export function useChunksPreview() {
  const [isOpen, setOpen] = useState(false)
  // Undefined until a preview is first opened. The modal requires a file, so it can't be rendered
  // before that.
  const [selectedFile, setSelectedFile] = useState<KnowledgeBaseFile>()
  // Sets file and visibility in one go, which React puts into a single render: the dialog never
  // opens with the file of an earlier preview. The callback stays the same between renders, so it
  // can be a dependency or a prop without causing work.
  const openPreview = useCallback((file: KnowledgeBaseFile) => {
    setSelectedFile(file)
    setOpen(true)
  }, [])
  const closePreview = useCallback(() => setOpen(false), [])
  return { isOpen, selectedFile, openPreview, closePreview }
}

interface ChunksPreviewModalProps {
  opened: boolean
  onClose: () => void
  file: KnowledgeBaseFile
}

/** What became of a file: the first pieces of its text, as a search finds them. */
export function ChunksPreviewModal({ opened, onClose, file }: ChunksPreviewModalProps) {
  const t = useTranslate()
  return (
    <AdaptiveModal opened={opened} onClose={onClose} size="lg" title={t('File Chunks Preview')}>
      <FirstChunks file={file} />
    </AdaptiveModal>
  )
}

function FirstChunks({ file }: { file: KnowledgeBaseFile }) {
  const t = useTranslate()
  // A file of 12 chunks gives 5, one of 3 gives 3. With 0 the list of requested chunks is empty
  // and the line about the first chunks is left out. The count is part of the query key, so a file
  // that grows from 2 to 4 chunks while it is shown is read anew.
  const count = Math.min(MAX_CHUNKS, file.chunk_count)
  const {
    data: chunks,
    isError,
    refetch,
  } = useQuery({
    queryKey: ['knowledge-base-chunks', file.id, count],
    // Chunk indexes start at zero: a count of 3 asks for 0, 1 and 2, and the cards show these
    // numbers unchanged.
    queryFn: () =>
      platform.getKnowledgeBaseController().readFileChunks(
        file.kb_id,
        range(count).map(chunkIndex => ({ fileId: file.id, chunkIndex })),
      ),
    gcTime: 0, // A retry may read the same file differently.
    retry: false,
  })
  return (
    <>
      <p className="pb-3">
        <bdi className="font-semibold wrap-anywhere">{file.filename}</bdi>{' '}
        {count > 0 && <span className="text-tint-tertiary">({t('Showing first {{count}} chunks', { count })})</span>}
      </p>
      {isError && <LoadFailure onRetry={() => refetch()} />}
      {!chunks && !isError && (
        <p className="flex items-center justify-center gap-2 py-4 text-tint-secondary">
          <Loader size="sm" />
          {t('Loading chunks...')}
        </p>
      )}
      {chunks?.length === 0 && (
        <p className="py-4 text-tint-secondary">
          {t('No chunks available. Try converting the file to a text format before adding it to the knowledge base.')}
        </p>
      )}
      <ul className="flex flex-col gap-3">
        {chunks?.map(chunk => (
          <ChunkCard key={chunk.chunkIndex} chunk={chunk} />
        ))}
      </ul>
    </>
  )
}

/**
 * Only the shown text is cut: of 450 characters people see the first 300 and three dots, while the
 * line above still says 450. A text of exactly 300 stays whole.
 */
function ChunkCard({ chunk: { chunkIndex, sectionPath, text } }: { chunk: KnowledgeBaseChunk }) {
  const t = useTranslate()
  return (
    <li className="rounded-md border border-line p-3">
      <p className="flex justify-between gap-3 pb-1 text-xs text-tint-tertiary">
        <span>
          {t('Chunk')} {chunkIndex}
          {sectionPath && ` · ${sectionPath}`}
        </span>
        <span>
          {text.length} {t('characters')}
        </span>
      </p>
      <pre dir="auto" className="font-mono text-xs whitespace-pre-wrap wrap-anywhere">
        {text.length > MAX_LENGTH ? `${text.slice(0, MAX_LENGTH)}...` : text}
      </pre>
    </li>
  )
}
