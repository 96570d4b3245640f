import { useState } from 'react'
import type { MessageFile, MessageLink } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { FoldMark } from '../../../render/components/fold-mark'
import { COLLAPSED_MAX } from './attachment-labels'
import { MessageAttachment } from './message-attachment'
import { useIndexing } from './use-indexing'

interface MessageAttachmentGridProps {
  files?: readonly MessageFile[]
  links?: readonly MessageLink[]
  /** The side on which the message stands. */
  align?: 'start' | 'end'
}

/** What travels with a message, two beside each other, and at first no more than a few. */
export function MessageAttachmentGrid({ files = [], links = [], align = 'start' }: MessageAttachmentGridProps) {
  const t = useTranslate()
  const [isExpanded, setExpanded] = useState(false)
  const total = files.length + links.length
  if (total === 0) return null
  const room = isExpanded ? total : COLLAPSED_MAX
  const shownFiles = files.slice(0, room)
  const shownLinks = links.slice(0, room - shownFiles.length)
  return (
    <div className="@container mt-2 w-125 max-w-full">
      <ul className="flex flex-wrap gap-2 data-end:justify-end" data-end={align === 'end' || undefined}>
        {shownFiles.map((file, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be there twice
          <li key={index} className={ITEM}>
            <FileOfMessage file={file} />
          </li>
        ))}
        {shownLinks.map(({ title, ...link }) => (
          <li key={link.id} className={ITEM}>
            <MessageAttachment label={title} {...link} />
          </li>
        ))}
      </ul>
      {total > COLLAPSED_MAX && (
        <button
          type="button"
          aria-expanded={isExpanded}
          className="ms-auto mt-1 flex items-center gap-1 rounded-sm px-1 py-0.5 text-xs text-tint-tertiary hover:text-tint-primary"
          onClick={() => setExpanded(!isExpanded)}
        >
          <FoldMark isOpen={isExpanded} />
          {isExpanded ? t('Collapse attachments') : `${t('Show all attachments')} (${total})`}
        </button>
      )}
    </div>
  )
}

function FileOfMessage({ file }: { file: MessageFile }) {
  return <MessageAttachment label={file.name} filename={file.name} {...file} {...useIndexing(file)} />
}

/** Half as wide as the grid, and as wide where that is narrow. */
const ITEM = 'w-full @md:w-[calc(50%-0.25rem)]'
