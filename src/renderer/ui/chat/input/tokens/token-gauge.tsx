import './token-gauge.css'
import type { ComponentProps } from 'react'
import { formatCompactNumber } from '../../../../core/format/numbers'
import { useTranslate } from '../../../../locales/translate'

interface TokenGaugeProps extends ComponentProps<'button'> {
  totalTokens: number
  /** Of the model, where it is known. */
  contextWindow: number | undefined
  isApproximate: boolean
  isCalculating: boolean
}

/** In percent of the window: more than this is worth a word, or a warning. */
const WORTH_A_WORD = 10
const NEARLY_FULL = 80

/** How many tokens the next request has, and how much of the model's window they fill. */
export function TokenGauge({ totalTokens, contextWindow, isApproximate, isCalculating, ...button }: TokenGaugeProps) {
  const t = useTranslate()
  const percent = contextWindow ? Math.round((totalTokens / contextWindow) * 100) : 0
  const count = `${isApproximate ? '~' : ''}${formatCompactNumber(totalTokens)}`
  return (
    <button
      {...button}
      type="button"
      className={`token-gauge ${percent > NEARLY_FULL ? 'text-tint-error' : 'text-tint-secondary'}`}
    >
      <svg viewBox="0 0 16 16" width={16} height={16} aria-hidden data-calculating={isCalculating || undefined}>
        <circle cx="8" cy="8" r="6" />
        <circle cx="8" cy="8" r="6" pathLength="100" strokeDasharray={`${Math.min(percent, 100)} 100`} />
      </svg>
      <span className="max-[360px]:sr-only">
        <span className="sr-only">{t('Estimated Token Usage')}: </span>
        {count}
        {percent > WORTH_A_WORD && ` (${percent}%)`}
      </span>
    </button>
  )
}
