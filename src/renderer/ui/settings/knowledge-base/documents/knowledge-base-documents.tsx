import { Badge, Button, Loader } from '@mantine/core'
import { IconCheck, IconChevronRight, IconFile, IconPlus } from '@tabler/icons-react'
import { type UIEvent, useId, useState } from 'react'
import type { KnowledgeBase } from '../../../../../shared/knowledge-base/requests'
import { useTranslate } from '../../../../locales/translate'
import {
  useKnowledgeBaseFiles,
  useKnowledgeBaseFilesCount,
} from '../../../../platform/knowledge-base/knowledge-base-queries'
import { ChunksPreviewModal, useChunksPreview } from './chunks-preview-modal'
import { FileRow } from './file-row'
import { UploadArea } from './upload-area'

/** The files of a base and how far they are, with a place to add more. */
export function KnowledgeBaseDocuments({ knowledgeBase: base }: { knowledgeBase: KnowledgeBase }) {
  const t = useTranslate()
  const contentId = useId()
  const [isExpanded, setExpanded] = useState(false)
  const [isAdding, setAdding] = useState(false)
  const { data: count = 0 } = useKnowledgeBaseFilesCount(base.id)
  const toggleAdding = () => {
    setAdding(!isAdding)
    if (!isAdding) setExpanded(true)
  }
  return (
    <section className="rounded-md bg-background-secondary">
      <div className="flex flex-wrap items-center gap-x-2 p-2">
        <h4 className="flex-1">
          <button
            type="button"
            aria-expanded={isExpanded}
            aria-controls={isExpanded ? contentId : undefined}
            className="flex min-h-7 w-full items-center gap-2 rounded-md px-1 text-start"
            onClick={() => setExpanded(!isExpanded)}
          >
            <IconChevronRight
              size={16}
              className={`shrink-0 ${isExpanded ? 'rotate-90' : 'rtl:-scale-x-100'}`}
              aria-hidden
            />
            {t('Documents')}
            <Badge size="sm" color={count > 0 ? 'parlane-brand' : 'parlane-tertiary'}>
              {count}
            </Badge>
          </button>
        </h4>
        <Button
          variant="subtle"
          size="compact-sm"
          leftSection={isAdding ? <IconCheck size={16} /> : <IconPlus size={16} />}
          onClick={toggleAdding}
        >
          {isAdding ? t('Done') : t('Add File')}
        </Button>
      </div>
      {isExpanded && (
        <div id={contentId} className="flex flex-col gap-3 p-2 pt-0">
          {isAdding && <UploadArea base={base} />}
          <FileList base={base} />
        </div>
      )}
    </section>
  )
}

function FileList({ base }: { base: KnowledgeBase }) {
  const t = useTranslate()
  const {
    data: files,
    isError,
    refetch,
    hasNextPage,
    isFetchingNextPage,
    fetchNextPage,
  } = useKnowledgeBaseFiles(base.id)
  const { isOpen, selectedFile, openPreview, closePreview } = useChunksPreview()
  const loadMore = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    if (scrollHeight - scrollTop - clientHeight < 50 && hasNextPage && !isFetchingNextPage) void fetchNextPage()
  }
  if (!files) {
    return isError ? (
      <p role="alert" className="flex items-center justify-center gap-3">
        {t('Failed to load')}
        <Button variant="default" onClick={() => refetch()}>
          {t('Retry')}
        </Button>
      </p>
    ) : (
      <Loader className="self-center" />
    )
  }
  if (files.length === 0) {
    return (
      <div className="flex flex-col items-center gap-1 py-4 text-center text-tint-secondary">
        <IconFile size={32} stroke={1.5} aria-hidden />
        <p>{t('No documents yet')}</p>
        <p className="text-xs">{t('Upload your first document to get started')}</p>
      </div>
    )
  }
  return (
    <>
      <ul className="max-h-75 overflow-y-auto" onScroll={loadMore}>
        {files.map(file => (
          <FileRow key={file.id} file={file} parserType={base.documentParser?.type} onPreview={openPreview} />
        ))}
        {isFetchingNextPage && (
          <li className="flex justify-center py-2">
            <Loader size="sm" />
          </li>
        )}
      </ul>
      {selectedFile && <ChunksPreviewModal opened={isOpen} onClose={closePreview} file={selectedFile} />}
    </>
  )
}
