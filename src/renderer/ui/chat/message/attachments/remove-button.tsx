import { ActionIcon } from '@mantine/core'
import { IconTrash } from '@tabler/icons-react'
import { useTranslate } from '../../../../locales/translate'

/** In the corner of a card, under the pointer and with the keyboard's focus. Its card is a `group`. */
export function RemoveButton({ onDelete, name }: { onDelete: () => void; name?: string }) {
  const t = useTranslate()
  return (
    <ActionIcon
      size={22}
      radius="xl"
      variant="default"
      className="absolute end-1 top-1 border-line bg-background-raised opacity-0 transition-opacity group-hover:opacity-100 group-has-focus-visible:opacity-100 hover:bg-background-secondary pointer-coarse:opacity-100"
      aria-label={name ? t('{{label}}: {{value}}', { label: t('Remove'), value: name }) : t('Remove')}
      onMouseDown={event => event.preventDefault()} // People go on writing where they were.
      onClick={event => {
        event.stopPropagation()
        onDelete()
      }}
    >
      <IconTrash size={13} />
    </ActionIcon>
  )
}
