/*
 * Shows one attached picture as a square thumbnail, or a loader as long as there is no storage
 * key. The remove button lies over the corner, outside the box that clips the picture, and calls
 * back to the owner, which holds the list.
 */
import { ActionIcon, Loader } from '@mantine/core'
import { IconX } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { ImageInStorage } from '../../render/stored-images/image-in-storage'

interface ImageMiniCardProps {
  /** Missing while the picture is on its way. */
  storageKey: string | undefined
  /**
   * Without it the card has no remove button and is for viewing only.
   */
  onDelete?: () => void
}

/** A small picture that can be taken away again. */
export function ImageMiniCard({ storageKey, onDelete }: ImageMiniCardProps) {
  const t = useTranslate()
  return (
    <div className="group relative size-16 shrink-0">
      <div className="grid size-full place-items-center overflow-hidden rounded-[0.75rem] border border-line bg-background-secondary">
        {storageKey ? (
          <ImageInStorage storageKey={storageKey} alt={t('Image')} className="size-full object-cover" />
        ) : (
          <Loader size="sm" color="parlane-tertiary" />
        )}
      </div>
      {onDelete && (
        <ActionIcon
          size={20}
          radius="xl"
          variant="filled"
          color="dark"
          className="absolute -end-1.5 -top-1.5"
          aria-label={t('Remove')}
          onMouseDown={event => event.preventDefault()} // People go on writing where they were.
          onClick={event => {
            // Keeps the click from also reaching handlers on elements around the card.
            event.stopPropagation()
            onDelete()
          }}
        >
          <IconX size={12} stroke={2.5} />
        </ActionIcon>
      )}
    </div>
  )
}
