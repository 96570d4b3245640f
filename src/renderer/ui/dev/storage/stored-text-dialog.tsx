/*
 * Shows the whole text of one stored value or blob in a dialog. The type and size come along with
 * the selection, out of the row that the list has read already, while the text is read anew once
 * `StoredText` mounts. That reading ends as either a text or a failure, and until then a loader
 * stands in.
 */
import { Loader } from '@mantine/core'
import { useEffect, useState } from 'react'
import { storage } from '../../../platform/storage'
import { formatAttachmentSize } from '../../chat/message/attachments/attachment-labels'
import { PlainText } from '../../render/components/plain-text'
import { DetailDialog } from '../detail-dialog'
import { Mark } from '../mark'
import { readShownText, type StoredEntry } from './stored-entries'

/**
 * The key is both the title and the name to read by. A value brings its list row along, whose type
 * and size are undefined until the row was read, so the dialog checks each before it shows it.
 */
export type Selection = { kind: 'blob'; key: string } | ({ kind: 'value' } & StoredEntry)

interface StoredTextDialogProps {
  selection: Selection | undefined
  onClose: () => void
}

/** All of a stored text, read when it is asked for. */
export const StoredTextDialog = ({ selection, onClose }: StoredTextDialogProps) => (
  <DetailDialog detail={selection} titleOf={({ key }) => key} onClose={onClose}>
    {selected => (
      <>
        {selected.kind === 'value' && (
          <p className="flex items-center gap-2 pb-2 text-tint-tertiary">
            {selected.type && <Mark tone="gray">{selected.type}</Mark>}
            {selected.size !== undefined && `Size: ${formatAttachmentSize(selected.size)}`}
          </p>
        )}
        <StoredText key={`${selected.kind} ${selected.key}`} kind={selected.kind} name={selected.key} />
      </>
    )}
  </DetailDialog>
)

/**
 * With neither field set the reading still goes on.
 */
type Reading = { text?: string; failure?: string }

function StoredText({ kind, name }: { kind: Selection['kind']; name: string }) {
  // Starts empty for each selection, because the dialog keys this component by kind and key.
  // Without that key, the text of the former entry would stay until the next one was read.
  const [{ text, failure }, setReading] = useState<Reading>({})
  useEffect(() => {
    // Belongs to this run of the effect alone. The cleanup clears it, so a slow reading that ends
    // late is dropped rather than shown; the reading itself is not stopped.
    let isWanted = true
    const tell = (reading: Reading) => isWanted && setReading(reading)
    const reading = kind === 'value' ? readShownText(name) : storage.getBlob(name).then(String)
    reading.then(
      text => tell({ text }),
      error => tell({ failure: (error instanceof Error && error.message) || 'Failed to load blob content' }),
    )
    return () => {
      isWanted = false
    }
  }, [kind, name])

  // Tested for truth, which works because an error without a message gets the fixed wording above,
  // so a failure is never an empty string.
  if (failure)
    return (
      <p role="alert" className="text-tint-error">
        {failure}
      </p>
    )
  // Compared with undefined because an empty text is a finished reading, too: a test for truth
  // would show the loader for good.
  if (text === undefined)
    return (
      <div className="grid h-50 place-items-center">
        <Loader size="sm" />
      </div>
    )
  return (
    <section
      aria-label="Content"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: long texts are scrolled with the keyboard, too
      tabIndex={0}
      className="max-h-[420px] overflow-y-auto rounded-md border border-line bg-background-secondary px-3 py-2 font-mono text-xs leading-relaxed whitespace-pre-wrap wrap-anywhere select-text"
    >
      <PlainText text={text} />
    </section>
  )
}
