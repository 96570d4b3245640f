import { useSyncExternalStore } from 'react'
import { SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING } from '../../../../../shared/errors/attachment-errors'
import { useTranslate } from '../../../../locales/translate'
import type { Draft } from '../../../../platform/ui-state/drafts'
import { focusMessageInput } from '../../../../platform/ui-state/message-input'
import { getErrorStatusLabel } from '../../../render/error-notices/attachment-failures'
import { FileChip } from './file-chip'
import { ImageMiniCard } from './image-mini-card'

interface DraftAttachmentsProps {
  draft: Draft
  /** The model can search files that are too long for a request. */
  canSearch: boolean
}

/** The pictures and files that go with the next message. */
export function DraftAttachments({ draft, canSearch }: DraftAttachmentsProps) {
  const t = useTranslate()
  const pictures = useSyncExternalStore(draft.subscribe, () => draft.pictures)
  const files = useSyncExternalStore(draft.subscribe, () => draft.files)
  if (pictures.length === 0 && files.length === 0) return null
  const isVeryLarge = files.some(
    ({ prepared }) => prepared?.sessionAttachmentWarningReason === SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING,
  )
  const isOutOfReach = !canSearch && files.some(({ prepared }) => prepared?.ragMode === 'session-retrieval')
  const failures = files.flatMap(({ file, prepared }) =>
    prepared?.error ? `${file.name}: ${getErrorStatusLabel(prepared.error, t)}` : [],
  )
  /** Whoever takes something out goes on writing. */
  const remove = (take: () => void) => () => {
    take()
    focusMessageInput()
  }
  return (
    // On the narrowest screens, too, two cards stand side by side.
    // biome-ignore lint/a11y/noStaticElementInteractions: only a larger target for the field above it
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      className="flex max-h-[30dvh] flex-wrap gap-2 overflow-y-auto px-3 pt-3 *:max-w-[calc(50%-0.25rem)]"
      onClick={focusMessageInput}
    >
      <p role="status" className="sr-only">
        {failures.join(', ')}
      </p>
      <p role="status" className="w-full max-w-full! text-xs text-tint-warning empty:hidden">
        {isOutOfReach &&
          t(
            'This model may not be able to read the uploaded document. Try another model if you want to ask about the file.',
          )}
      </p>
      <p role="status" className="w-full max-w-full! text-xs text-tint-warning empty:hidden">
        {isVeryLarge &&
          t('This attachment is very large. You can send it as it is, or remove it and attach a smaller file.')}
      </p>
      {pictures.map(({ id, storageKey }) => (
        <ImageMiniCard key={id} storageKey={storageKey} onDelete={remove(() => draft.removePicture(id))} />
      ))}
      {files.map(file => (
        <FileChip key={file.key} draftFile={file} onDelete={remove(() => draft.removeFile(file.key))} />
      ))}
    </div>
  )
}
