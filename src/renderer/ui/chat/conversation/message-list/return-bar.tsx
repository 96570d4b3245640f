import { type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { useUIStore } from '../../../../platform/ui-state/ui-store'

export interface ReturnBarHandle {
  handleScroll(scrollTop: number, maxScrollTop: number): void
}

interface ReturnBarProps {
  onTop(): void
  onPrevious(): void
  ref: Ref<ReturnBarHandle>
}

const LOOK_EVERY_MILLISECONDS = 256
const RAISED_MILLISECONDS = 3000

/** On small screens: whoever scrolls up is offered to get there in one step. */
export function ReturnBar({ onTop, onPrevious, ref }: ReturnBarProps) {
  const t = useTranslate()
  const isAtTop = useUIStore(ui => ui.messageScrollingAtTop)
  /** The time of the last movement up; nothing after one down. */
  const [raisedAt, setRaisedAt] = useState<number>()
  useEffect(() => {
    if (raisedAt === undefined) return undefined
    const timer = setTimeout(() => setRaisedAt(undefined), RAISED_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [raisedAt])

  const seen = useRef<{ scrollTop: number; time: number }>(undefined)
  const handleScroll = useCallback((scrollTop: number, maxScrollTop: number) => {
    const { current: last } = seen
    const time = performance.now()
    if (scrollTop > maxScrollTop || (last && time - last.time < LOOK_EVERY_MILLISECONDS)) return
    seen.current = { scrollTop, time }
    // A chat that gets shorter, such as in a wider window, moves up by itself, but stays at its end.
    const isAtEnd = maxScrollTop - scrollTop < 1
    setRaisedAt(last && scrollTop > 0 && scrollTop < last.scrollTop && !isAtEnd ? time : undefined)
  }, [])
  useImperativeHandle(ref, () => ({ handleScroll }), [handleScroll])

  return (
    <div
      inert={raisedAt === undefined || isAtTop}
      className="absolute inset-x-0 top-0 z-10 flex divide-x divide-line border-b border-line bg-background-raised text-sm text-tint-secondary shadow-sm transition duration-200 inert:-translate-y-full inert:opacity-0 sm:hidden"
    >
      <button type="button" className="flex-1 py-2" onClick={onTop}>
        {t('Return to the top')}
      </button>
      <button type="button" className="flex-1 py-2" onClick={onPrevious}>
        {t('Back to previous message')}
      </button>
    </div>
  )
}
