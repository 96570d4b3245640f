/*
 * Shows the copilots that offerCopilots selects as a horizontally scrolling list, with paging
 * buttons and faded ends where items are out of sight. Scrolling and resizing both lead to one
 * measurement, whose result is kept in state and drives the buttons and the fades alike. The
 * buttons merely scroll the list; the scroll events that follow bring the state up to date.
 */
import { ActionIcon } from '@mantine/core'
import { IconChevronLeft, IconChevronRight } from '@tabler/icons-react'
import { useLayoutEffect, useRef, useState } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useMyCopilots } from '../../../agent/copilots/my-copilots'
import { useRemoteCopilotsByCursor } from '../../../agent/copilots/published-copilots'
import { useTranslate } from '../../../locales/translate'
import { navigate } from '../../../platform/ui-state/navigation'
import { CopilotPickerItem } from './copilot-picker-item'
import { offerCopilots } from './offered-copilots'

/** Where the row goes on. */
const FADING_ENDS =
  'ltr:[--forward:to_right] rtl:[--forward:to_left] [--before:0px] data-before:[--before:2rem] [--after:0px] data-after:[--after:2rem] mask-[linear-gradient(var(--forward),transparent,black_var(--before),black_calc(100%-var(--after)),transparent)]'

/** The user's copilots in a row, to begin a chat with one of them. Published ones take the room that is left. */
export function CopilotPicker({ onSelect }: { onSelect: (copilot: Copilot) => void }) {
  const t = useTranslate()
  const { copilots = [] } = useMyCopilots()
  const { copilots: published } = useRemoteCopilotsByCursor()
  const { mine, featured, hasMore } = offerCopilots(copilots, published)
  const count = mine.length + featured.length
  const row = useRef<HTMLUListElement>(null)
  // Both start as false, so neither buttons nor fades appear until the list has been measured.
  const [hidden, setHidden] = useState({ before: false, after: false })

  const look = () => {
    if (!row.current) return
    const { scrollLeft, scrollWidth, clientWidth } = row.current
    const passed = Math.abs(scrollLeft) // It counts down where the interface runs from right to left.
    // Eight pixels of slack keep fractional offsets and tiny remainders from counting as hidden
    // items. With 1000 of content in a row of 600, an offset of 395 gives 995, which is not below
    // 992, so the end counts as reached.
    setHidden({ before: passed > 8, after: passed + clientWidth < scrollWidth - 8 })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another number of copilots takes another room
  useLayoutEffect(() => {
    if (!row.current) return
    // Observing an element reports its size once at the start, which gives the first measurement
    // without a scroll. Later reports concern the row's own box and not its content, so the effect
    // has to run again when the number of items changes.
    const observer = new ResizeObserver(look)
    observer.observe(row.current)
    return () => observer.disconnect()
  }, [count, hasMore])

  const turn = (pages: 1 | -1) => {
    if (!row.current) return
    // A positive `left` moves to the physical right in either direction of writing. In a row 600
    // wide that runs from right to left, the next page is therefore -600.
    const forward = getComputedStyle(row.current).direction === 'rtl' ? -1 : 1
    row.current.scrollBy({ left: pages * forward * row.current.clientWidth, behavior: 'smooth' })
  }
  // This has to stay below the hooks, which must run in the same order on every render. The effect
  // finds no list while the count is 0 and attaches its observer once the count changes.
  if (count === 0) return null
  const toItem = (copilot: Copilot) => (
    <li key={copilot.id} className="max-w-50 shrink-0">
      <CopilotPickerItem {...copilot} onClick={() => onSelect(copilot)} />
    </li>
  )
  return (
    <section aria-label={t('My Copilots')} className="flex flex-col gap-1 pb-3">
      <div className="flex min-h-7 items-center justify-between px-1 text-xs text-tint-tertiary">
        <h2 className="uppercase">{t('My Copilots')}</h2>
        {(hidden.before || hidden.after) && (
          <div className="flex max-sm:hidden">
            <ActionIcon size="sm" aria-label={t('Previous')} disabled={!hidden.before} onClick={() => turn(-1)}>
              <IconChevronLeft size={16} className="rtl:-scale-x-100" />
            </ActionIcon>
            <ActionIcon size="sm" aria-label={t('Next')} disabled={!hidden.after} onClick={() => turn(1)}>
              <IconChevronRight size={16} className="rtl:-scale-x-100" />
            </ActionIcon>
          </div>
        )}
      </div>
      <ul
        ref={row}
        data-before={hidden.before || undefined}
        data-after={hidden.after || undefined}
        className={`flex gap-2 overflow-x-auto [scrollbar-width:none] ${FADING_ENDS}`}
        onScroll={look}
      >
        {mine.map(toItem)}
        {mine.length > 0 && featured.length > 0 && <li aria-hidden className="my-1.5 w-px shrink-0 bg-line" />}
        {featured.map(toItem)}
        {hasMore && (
          <li className="shrink-0">
            <CopilotPickerItem name={t('View All Copilots')} noAvatar onClick={() => navigate('/copilots')} />
          </li>
        )}
      </ul>
    </section>
  )
}
