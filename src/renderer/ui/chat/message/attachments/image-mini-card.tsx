/*
 * Shows a stored picture as a small square card. Until there is a storage key a loader takes its
 * place, and an empty key counts as none; the button for removal doesn't depend on the key, so a
 * picture can be taken out while it is still loading.
 */
import { Loader } from '@mantine/core'
import { useTranslate } from '../../../../locales/translate'
import { ImageInStorage } from '../../../render/stored-images/image-in-storage'
import { RemoveButton } from './remove-button'

interface ImageMiniCardProps {
  /** Missing while the picture is on its way. */
  storageKey: string | undefined
  /**
   * Left out, the card is only there to be looked at.
   */
  onDelete?: () => void
}

/** A small picture that can be taken away again. */
export function ImageMiniCard({ storageKey, onDelete }: ImageMiniCardProps) {
  const t = useTranslate()
  return (
    <div className="group relative grid size-25 shrink-0 place-items-center overflow-hidden rounded-md border border-line bg-background-secondary">
      {storageKey ? (
        <ImageInStorage storageKey={storageKey} alt={t('Image')} className="object-contain" />
      ) : (
        <Loader size="sm" color="parlane-tertiary" />
      )}
      {onDelete && <RemoveButton onDelete={onDelete} />}
    </div>
  )
}
