/*
 * Shows the documents of a knowledge base as a section that opens and closes, with a count in its
 * heading and a button for adding files. The list is mounted when the section is open, loads
 * further pages while being scrolled, and shares one preview dialog among its rows. People who are
 * signed in also get a notice above the list when files failed on this machine, which leads to a
 * dialog for sending them to the hosted service.
 */
import { Alert, Badge, Button, Loader } from '@mantine/core'
import { IconAlertTriangle, IconCheck, IconChevronRight, IconFile, IconPlus } from '@tabler/icons-react'
import { type UIEvent, useId, useState } from 'react'
import type { KnowledgeBase, KnowledgeBaseFile } from '../../../../../shared/knowledge-base/requests'
import { useTranslate } from '../../../../locales/translate'
import {
  useKnowledgeBaseFiles,
  useKnowledgeBaseFilesCount,
} from '../../../../platform/knowledge-base/knowledge-base-queries'
import { LoadFailure } from '../../controls/load-failure'
import { useHostedModels } from '../hosted-models'
import { ChunksPreviewModal, useChunksPreview } from './chunks-preview-modal'
import { FileRow } from './file-row'
import { RemoteRetryModal } from './remote-retry-modal'
import { mayNeedServer, wasRead } from './server-parsing'
import { UploadArea } from './upload-area'

/** With more files than these the list fades out at its lower edge, as long as something lies below. */
const SHOWN_AT_ONCE = 5

/** The files of a base and how far they are, with a place to add more. */
export function KnowledgeBaseDocuments({ knowledgeBase: base }: { knowledgeBase: KnowledgeBase }) {
  const t = useTranslate()
  const contentId = useId()
  const [isExpanded, setExpanded] = useState(false)
  const [isAdding, setAdding] = useState(false)
  // The count has its own query, so it can be shown while the section is closed and the list not
  // mounted. It reads 0 until it has arrived.
  const { data: count = 0 } = useKnowledgeBaseFilesCount(base.id)
  // Starting to add opens the section, since the upload area lies inside it. Finishing leaves it
  // open, so the new files stay in view. Closing the section by its heading doesn't end the
  // adding: the upload area is back when it opens again.
  const toggleAdding = () => {
    setAdding(!isAdding)
    if (!isAdding) setExpanded(true)
  }
  return (
    <section className="@container rounded-md bg-background-secondary">
      <div className="flex flex-wrap items-center gap-x-2 p-2">
        <h4 className="shrink-0 grow">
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
          className="ms-auto"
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
  const { isSignedIn } = useHostedModels()
  const { isOpen, selectedFile, openPreview, closePreview } = useChunksPreview()
  // Starts as false, so a list of more than five files fades before anyone has scrolled it.
  const [isAtEnd, setAtEnd] = useState(false)
  const look = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent) => {
    // Pixels still hidden below the edge. With a height of 900, 300 of it visible and 560 scrolled
    // past, 40 are left: the next page is fetched, but the fade stays.
    const below = scrollHeight - scrollTop - clientHeight
    // A few pixels of tolerance, as scrollTop can be a fraction and may not bring the rest to
    // exactly 0.
    setAtEnd(below < 5)
    // Scrolling fires many events, and without the check for a running fetch each of them near the
    // end would ask again.
    if (below < 50 && hasNextPage && !isFetchingNextPage) void fetchNextPage()
  }
  // Files go before errors: when a later load fails, the list that is already there stays.
  if (!files) {
    return isError ? <LoadFailure onRetry={() => refetch()} /> : <Loader className="self-center" />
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
      {isSignedIn && <ServerParsingNotice files={files} />}
      <ul
        className={`max-h-75 overflow-y-auto ${files.length > SHOWN_AT_ONCE && !isAtEnd ? 'mask-b-from-90%' : ''}`}
        onScroll={look}
      >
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

/** Offers the hosted service for what could not be read on this machine. */
function ServerParsingNotice({ files }: { files: readonly KnowledgeBaseFile[] }) {
  const t = useTranslate()
  const [isOpen, setOpen] = useState(false)
  // Wider than the condition for the notice. A failure of MinerU alone brings up no notice, but
  // next to a local one it is counted in the title and listed in the dialog. Files whose text was
  // read are left out, as another parser wouldn't help them.
  const failed = files.filter(file => file.status === 'failed' && !wasRead(file))
  return (
    <>
      {failed.some(mayNeedServer) && (
        <Alert
          color="parlane-warning"
          icon={<IconAlertTriangle />}
          title={t('{{count}} file(s) failed to parse', { count: failed.length })}
        >
          <Button size="compact-sm" variant="default" onClick={() => setOpen(true)}>
            {t('Use server parsing')}
          </Button>
        </Alert>
      )}
      <RemoteRetryModal opened={isOpen} onClose={() => setOpen(false)} failedFiles={failed} />
    </>
  )
}
