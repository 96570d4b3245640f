/*
 * Lists the two chat layouts, with a label and a small drawing for each. The drawings are built
 * from plain spans and take their measures from the same two tables, so they match in scale at
 * either size. They are hidden from screen readers, so the label has to say what they show.
 */
import type { ComponentType } from 'react'
import type { PlainTextKey } from '../../../locales/text-keys'

interface PreviewProps {
  size?: 'sm' | 'md'
}

export interface LayoutOption {
  value: 'left' | 'bubble'
  label: PlainTextKey
  /**
   * A component and not a finished element, so whoever shows the option decides on the size.
   */
  Preview: ComponentType<PreviewProps>
}

/** How messages can stand in a chat. */
export const layoutOptions: readonly LayoutOption[] = [
  { value: 'left', label: 'Left-aligned', Preview: ClassicLayoutPreview },
  { value: 'bubble', label: 'Chat bubbles', Preview: BubbleLayoutPreview },
]

/**
 * Class names are written out in full because Tailwind finds them by scanning the source; names
 * put together from pieces would get no styles.
 */
const heights = { sm: 'h-1', md: 'h-1.5' }
const gaps = { sm: 'gap-1.5', md: 'gap-2.5' }

export function ClassicLayoutPreview({ size = 'md' }: PreviewProps) {
  // Has no display of its own: bars directly in a flex column are laid out as blocks anyway, and
  // the one inside the rounded box adds "block", without which its height would have no effect.
  const bar = `${heights[size]} rounded-full bg-tint-tertiary/40`
  const avatar = <span className="size-2.5 shrink-0 rounded-full bg-fill-brand" />
  return (
    <span aria-hidden className={`flex flex-col ${gaps[size]}`}>
      <span className="flex items-center gap-1.5">
        {avatar}
        <span className="w-4/5 rounded-full bg-background-secondary p-1">
          <span className={`block w-full ${bar}`} />
        </span>
      </span>
      <span className="flex gap-1.5">
        {avatar}
        <span className="flex flex-1 flex-col gap-1">
          <span className={bar} />
          <span className={bar} />
          <span className={bar} />
          <span className={`w-1/2 ${bar}`} />
        </span>
      </span>
    </span>
  )
}

export function BubbleLayoutPreview({ size = 'md' }: PreviewProps) {
  // Leaves the colour out, since it differs between the two bubbles.
  const bar = `block ${heights[size]} rounded-full`
  return (
    <span aria-hidden className={`flex flex-col ${gaps[size]}`}>
      <span className="w-3/4 self-end rounded-full bg-fill-brand p-1.5">
        <span className={`bg-on-brand/70 ${bar}`} />
      </span>
      <span className="flex w-3/4 flex-col gap-1 rounded-md bg-background-secondary p-1.5">
        <span className={`bg-tint-tertiary/40 ${bar}`} />
        <span className={`bg-tint-tertiary/40 ${bar}`} />
        <span className={`bg-tint-tertiary/40 ${bar}`} />
      </span>
    </span>
  )
}
