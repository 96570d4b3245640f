import { IconChevronRight } from '@tabler/icons-react'

/** Points at what is folded away, and down at what is open. */
export function FoldMark({ isOpen }: { isOpen: boolean }) {
  return (
    <IconChevronRight
      size={14}
      aria-hidden
      className={`shrink-0 transition-transform ${isOpen ? 'rotate-90' : 'rtl:rotate-180'}`}
    />
  )
}
