import { useLayoutEffect, useRef, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { ExactText } from '../../../render/components/exact-text'

interface DecisionTextProps {
  text: string
  /** For screen readers, where no text beside it says what it is. */
  label?: string
  /** Sentences, which run as their language does. */
  isProse?: boolean
  /** Its greatest height, as a class. */
  maxHeight?: string
  className?: string
}

/** In the lowest window there is still room for a few lines, and for the word on the others. */
const MAX_HEIGHT = 'max-h-[min(200px,30dvh,50dvh-8.5rem)]'

/** A text that people decide on, with a word on how much of it lies below its box. */
export function DecisionText(props: DecisionTextProps) {
  const { text, label, isProse = false, maxHeight = MAX_HEIGHT, className = '' } = props
  const t = useTranslate()
  const box = useRef<HTMLElement>(null)
  const [lines, setLines] = useState({ below: 0, outside: 0 })

  const measure = () => {
    if (!box.current) return
    const { scrollHeight, clientHeight, scrollTop } = box.current
    const outside = scrollHeight - clientHeight
    const lineHeight = Number.parseFloat(getComputedStyle(box.current).lineHeight)
    const count = (height: number) => Math.ceil(height / lineHeight - 0.2)
    setLines({ below: count(outside - scrollTop), outside: count(outside) })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text has other lines
  useLayoutEffect(() => {
    measure()
    const observer = new ResizeObserver(measure)
    if (box.current) observer.observe(box.current)
    return () => observer.disconnect()
  }, [text])

  return (
    <div className="min-w-0">
      <section
        ref={box}
        aria-label={label}
        dir={isProse ? undefined : 'ltr'}
        tabIndex={lines.outside > 0 ? 0 : undefined}
        className={`${maxHeight} overflow-y-auto leading-5 whitespace-pre-wrap wrap-anywhere select-text ${isProse ? '[unicode-bidi:plaintext]' : 'font-mono [font-variant-ligatures:none]'} ${className}`}
        onScroll={measure}
      >
        <ExactText text={text} isProse={isProse} />
      </section>
      {lines.outside > 0 && (
        <p className={`pt-1 text-xs text-tint-warning ${lines.below > 0 ? '' : 'invisible'}`}>
          {t('+{{count}} more lines', { count: lines.below })}
        </p>
      )}
    </div>
  )
}
