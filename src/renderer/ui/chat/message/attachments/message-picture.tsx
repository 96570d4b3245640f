/*
 * Shows the pictures of a message in a wrapping row, each as a button, with the text that was read
 * from it below. A click puts the picture and its whole row into the UI store, so that the viewer
 * has the neighbours too. The text has its own button, which opens the content dialog instead.
 */
import type { MessageImagePart } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import '../../../render/components/dialogs/content-viewer'
import { ImageInStorage } from '../../../render/stored-images/image-in-storage'
import { useBlob } from '../../../render/stored-images/use-blob'

interface MessagePictureProps {
  part: MessageImagePart
  /** Those that stand together. */
  row: readonly MessageImagePart[]
  /** Small, as beside a question. */
  compact: boolean
}

/** A picture of a message, which a click shows in full, and what a reading model saw in it. */
function MessagePicture({ part, row, compact }: MessagePictureProps) {
  const t = useTranslate()
  const { storageKey, url = '', ocrResult } = part
  // Only null means that the picture is gone and disables the button; undefined does not.
  const isMissing = useBlob(storageKey) === null
  const show = () => {
    // Built like the picture itself: a storage key wins over an address.
    const gallery = row.map(({ storageKey, url = '' }) => (storageKey ? { storageKey } : { url }))
    // Found by identity, so the part has to be the very object that stands in the row, as
    // PictureRow passes it. Otherwise the index is -1, there is no picture and the click does
    // nothing.
    const picture = gallery[row.indexOf(part)]
    if (picture) uiStore.getState().setPictureShow({ picture, gallery })
  }
  return (
    <figure className="flex flex-col gap-1.5">
      <button
        type="button"
        className="message-picture"
        data-compact={compact || undefined}
        aria-label={t('View Image')}
        disabled={isMissing}
        onClick={show}
      >
        {storageKey || !url ? <ImageInStorage storageKey={storageKey} /> : <img src={url} alt={t('Image')} />}
      </button>
      {ocrResult && <ReadText text={ocrResult} />}
    </figure>
  )
}

/** Pictures that follow each other stand side by side. */
export function PictureRow({ parts, compact }: { parts: MessageImagePart[]; compact: boolean }) {
  return (
    <div className="flex flex-wrap gap-2">
      {parts.map((part, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pictures are only added at the end
        <MessagePicture key={index} part={part} row={parts} compact={compact} />
      ))}
    </div>
  )
}

/**
 * Style alone folds the text to two lines; the count and the dialog use all of it. The count is in
 * UTF-16 units, so an emoji counts as two or more.
 */
function ReadText({ text }: { text: string }) {
  const t = useTranslate()
  return (
    <figcaption className="rounded-sm bg-background-hover px-2 py-1.5 text-xs">
      <p className="font-semibold">
        {t('OCR Text')} ({text.length} {t('characters')})
      </p>
      <p dir="auto" className="line-clamp-2 whitespace-pre-wrap wrap-anywhere">
        {text}
      </p>
      <button
        type="button"
        className="underline"
        onClick={() => void openDialog('content-viewer', { title: t('OCR Text Content'), content: text })}
      >
        {t('Click to view full text')}
      </button>
    </figcaption>
  )
}
