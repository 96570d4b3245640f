import type { Icon } from '@tabler/icons-react'
import type { ReactNode, Ref } from 'react'
import { FoldMark } from '../../../render/components/fold-mark'
import './timeline.css'

export type StepTone = 'brand' | 'warning' | 'error' | 'success' | 'quiet'

interface TimelineStepProps {
  icon: Icon
  tone: StepTone
  children: ReactNode
  ref?: Ref<HTMLLIElement>
}

/** One step with its node on the rail, which the style sheet joins to those of its neighbours. */
export function TimelineStep({ icon: StepIcon, tone, children, ref }: TimelineStepProps) {
  return (
    <li ref={ref} className="timeline-step" data-tone={tone}>
      <span className="timeline-node">
        <StepIcon size={14} aria-hidden />
      </span>
      {children}
    </li>
  )
}

interface StepRowProps {
  isOpen: boolean
  /** Without it there is nothing to open. */
  onToggle?: () => void
  children: ReactNode
}

/** The line of a step, which opens what is below it. */
export function StepRow({ isOpen, onToggle, children }: StepRowProps) {
  return (
    <button
      type="button"
      aria-expanded={onToggle && isOpen}
      className="timeline-row"
      disabled={!onToggle}
      onClick={onToggle}
    >
      {children}
      {onToggle && <FoldMark isOpen={isOpen} />}
    </button>
  )
}
