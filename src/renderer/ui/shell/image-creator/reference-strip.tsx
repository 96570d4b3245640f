/*
 * Shows the chosen reference pictures as small tiles, followed by a pulsing tile for each upload
 * still on its way and a tile for adding more. The list comes from the shared store of chosen
 * references, which is also where a removal goes, so the strip keeps no state of its own. Removal
 * runs through keepFocusNear, because the pressed button vanishes together with its picture.
 */
import { ActionIcon } from '@mantine/core'
import { IconPlus, IconX } from '@tabler/icons-react'
import { MAX_REFERENCE_IMAGES } from '../../../core/images/image-creator'
import { type ChosenReference, removeReference, useChosenReferences } from '../../../engine/pictures/chosen-references'
import { useTranslate } from '../../../locales/translate'
import { AppTooltip } from '../../render/components/app-tooltip'
import { keepFocusNear } from '../../render/components/keep-focus-near'
import { SmallPicture } from './small-picture'

interface ReferenceStripProps {
  /** Pictures that are on their way into the list. */
  pendingCount: number
  onAdd: () => void
}

/** The pictures that the next one will go by. */
export function ReferenceStrip({ pendingCount, onAdd }: ReferenceStripProps) {
  const t = useTranslate()
  const references = useChosenReferences()
  // With nothing chosen and nothing pending the add tile is gone too, so the first picture has to
  // come by the upload button, a drop or a paste.
  if (references.length + pendingCount === 0) return null
  // The same picture may stand in the list twice, but React needs distinct keys, so the count of
  // equal ones before it is added: a, b, a give "a 0", "b 0", "a 1". Pending uploads count towards
  // MAX_REFERENCE_IMAGES, so the add tile goes before they have arrived.
  return (
    <ul className="flex flex-wrap gap-2 px-3 pt-3">
      {references.map(({ storageKey }, index) => (
        <li key={`${storageKey} ${countBefore(references, index)}`} className="relative size-16">
          <SmallPicture source={storageKey} className="rounded-md" />
          <ActionIcon
            size={20}
            radius="xl"
            variant="default"
            className="absolute! -end-1.5 -top-1.5 bg-background-raised!"
            aria-label={t('Remove')}
            onClick={({ currentTarget }) =>
              keepFocusNear(currentTarget, 'button', async () => removeReference(storageKey))
            }
          >
            <IconX size={12} />
          </ActionIcon>
        </li>
      ))}
      {Array.from({ length: pendingCount }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are nothing but their number
        <li key={index} className="size-16 animate-pulse rounded-md bg-background-hover" />
      ))}
      {references.length + pendingCount < MAX_REFERENCE_IMAGES && (
        <li>
          <AppTooltip label={t('Add Reference Image')}>
            <button
              type="button"
              aria-label={t('Add Reference Image')}
              className="grid size-16 place-items-center rounded-md border border-dashed border-line-control text-tint-tertiary hover:bg-background-hover"
              onClick={onAdd}
            >
              <IconPlus size={20} />
            </button>
          </AppTooltip>
        </li>
      )}
    </ul>
  )
}

/** How often the same picture stands before it. */
const countBefore = (references: readonly ChosenReference[], index: number) =>
  references.slice(0, index).filter(({ storageKey }) => storageKey === references[index]?.storageKey).length
