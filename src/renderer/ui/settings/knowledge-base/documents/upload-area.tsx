/*
 * Takes files for a knowledge base by drop or through the system's dialog and passes both on to
 * the same upload function. The accepted formats follow from the base's parser and vision model,
 * and they feed the visible list, the filter of the dialog and the check on dropped files. What
 * uploadFiles reports as too large is kept as state and shown in an alert below, until the next
 * upload begins.
 */
import { Alert } from '@mantine/core'
import { IconCloudUpload } from '@tabler/icons-react'
import { partition } from 'es-toolkit'
import { useRef, useState } from 'react'
import { KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL } from '../../../../../shared/errors/knowledge-base-errors'
import type { KnowledgeBase } from '../../../../../shared/knowledge-base/requests'
import { formatByteSize } from '../../../../core/format/numbers'
import { useTranslate } from '../../../../locales/translate'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { useFileDrop } from '../../../render/components/use-file-drop'
import { getAcceptedFormats, isAccepted, listExtensions } from './document-formats'
import { uploadFiles } from './upload-files'

/** Names of files that are too large; the others are only counted. */
const MAX_NAMED = 3

/** Takes files that are dropped on it, and opens the system's dialog. */
export function UploadArea({ base }: { base: KnowledgeBase }) {
  const t = useTranslate()
  // The input is hidden, and a click on the drop area is passed on to it.
  const input = useRef<HTMLInputElement>(null)
  const [oversized, setOversized] = useState<readonly File[]>([])
  const formats = getAcceptedFormats(base)
  const extensions = listExtensions(formats)

  const upload = async (files: readonly File[]) => {
    // Without files the alert of the last upload stays as it is.
    if (files.length === 0) return
    // Cleared before the upload starts, so an old alert doesn't stand there while the new files
    // are on their way.
    setOversized([])
    setOversized((await uploadFiles(base.id, files)).oversized)
  }
  const { isOver, handlers } = useFileDrop(files => {
    // A drop doesn't pass through the input's accept filter, so the formats are checked here. Of
    // 'a.pdf' and 'b.zip' the first is uploaded and the second named in a toast.
    const [accepted, others] = partition(files, file => isAccepted(file, formats))
    // Something other than files can be dropped, such as marked text. The upload below then gets
    // an empty list and returns at once.
    if (files.length === 0) toastActions.add(t('No files were dropped'))
    if (others.length > 0) {
      const values = {
        count: others.length,
        files: others.map(({ name }) => name).join(', '),
        formats: extensions.join(', '),
      }
      toastActions.add(t('{{count}} file(s) not supported: {{files}}. Supported formats: {{formats}}', values))
    }
    void upload(accepted)
  })
  return (
    <div className="flex flex-col gap-2">
      <button
        type="button"
        {...handlers}
        data-over={isOver || undefined}
        className="flex flex-col items-center gap-1 rounded-lg border border-dashed border-line-control px-4 py-5 text-center *:pointer-events-none hover:bg-background-hover data-over:border-tint-brand data-over:bg-background-selected"
        onClick={() => input.current?.click()}
      >
        <IconCloudUpload size={28} stroke={1.5} className="text-tint-tertiary" aria-hidden />
        {/* Nothing may move or change under the files, or the browser would not drop them: both texts take their room. */}
        <span className="grid *:col-start-1 *:row-start-1 *:self-center">
          <span className={isOver ? 'invisible' : undefined}>{t('Drag and drop files here, or click to browse')}</span>
          <span className={isOver ? undefined : 'invisible'}>{t('Drop files here')}</span>
        </span>
        <span className="text-xs text-tint-tertiary">
          {t('{{label}}: {{value}}', { label: t('Supported formats'), value: extensions.join(', ') })}
        </span>
        <span className="text-xs text-tint-tertiary">
          {t('{{label}}: {{value}}', { label: t('Maximum file size'), value: KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL })}
        </span>
      </button>
      <input
        ref={input}
        type="file"
        multiple
        hidden
        accept={[...extensions, ...formats.map(({ type }) => type)].join(',')}
        onChange={({ currentTarget }) => {
          // Copied into an array before the input is cleared, because clearing it empties its
          // selection too. The list may also be null, which gives no files.
          const files = [...(currentTarget.files ?? [])]
          currentTarget.value = '' // The same file can be chosen again.
          void upload(files)
        }}
      />
      {oversized.length > 0 && <Oversized files={oversized} />}
    </div>
  )
}

/**
 * Files have no id, so name, size and time of change together make the key of a row.
 */
function Oversized({ files }: { files: readonly File[] }) {
  const t = useTranslate()
  // Five files give 2 more after the three that are named. With three or fewer this is 0 or
  // negative, and the line is left out.
  const more = files.length - MAX_NAMED
  return (
    <Alert color="parlane-error" title={t('Some files were not uploaded')}>
      <p>
        {t('Knowledge Base documents must be {{limit}} or smaller.', { limit: KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL })}
      </p>
      <ul>
        {files.slice(0, MAX_NAMED).map(({ name, size, lastModified }) => (
          <li key={`${name} ${size} ${lastModified}`} className="wrap-anywhere">
            <bdi>{name}</bdi> ({formatByteSize(size)})
          </li>
        ))}
      </ul>
      {more > 0 && <p>{t('And {{count}} more file(s).', { count: more })}</p>}
    </Alert>
  )
}
