// The way to an answer can be folded away once the answer is there.
import { IconClock } from '@tabler/icons-react'
import { useState } from 'react'
import type { Message, MessageContentPart } from '../../../../shared/session/message'
import type { SessionMode } from '../../../engine/actions/session-mode'
import { useTranslate } from '../../../locales/translate'
import { FoldMark } from '../../render/components/fold-mark'
import { findChoice, hasOpened, useKeptOpen } from './timeline/kept-open'
import { formatElapsedTime } from './timeline-layout/step-timing'
import { isThoughtOrToolCall, type MessageTimelineLayout } from './timeline-layout/timeline-layout'

/**
 * One step is no process, and a lone last step would leave nothing to fold. Calls that wait for the user have to be
 * found where they are.
 */
export function isProcessCollapsible(
  msg: Message,
  { orderedContentParts, lastStepIndex }: MessageTimelineLayout,
): boolean {
  if (msg.role !== 'assistant' || msg.generating || lastStepIndex < 0) return false
  const steps = orderedContentParts.filter(isThoughtOrToolCall)
  return steps.length > 1 && !steps.some(step => step.type === 'tool-call' && step.state === 'paused')
}

const PROCESS = 'process'

/**
 * An agent's work is folded once it has ended, unless people are reading in it; a plain chat shows all. What people
 * choose themselves stays.
 */
export function useProcessTimelineCollapse(mode: SessionMode, { id, generating = false }: Message) {
  const isShown = () => mode !== 'work' || hasOpened(id)
  const [isOpen, chooseOpen, setOpen] = useKeptOpen(id, PROCESS, isShown())
  const [wasGenerating, setWasGenerating] = useState(generating)
  const [isHeaderBelow, setHeaderBelow] = useState(false)
  if (generating !== wasGenerating) {
    setWasGenerating(generating)
    if (!generating) {
      const staysOpen = findChoice(id, PROCESS) ?? isShown()
      setOpen(staysOpen)
      setHeaderBelow(staysOpen)
    }
  }
  return {
    isCollapsed: !isOpen,
    /** Above, it would push away what people are reading. */
    isHeaderBelow,
    open: () => setOpen(true),
    toggle() {
      setHeaderBelow(false)
      chooseOpen(!isOpen)
    },
  }
}

interface ProcessHeaderProps {
  msg: Message
  parts: readonly MessageContentPart[]
  collapse: ReturnType<typeof useProcessTimelineCollapse>
}

export function ProcessHeader({ msg, parts, collapse }: ProcessHeaderProps) {
  const t = useTranslate()
  const steps = parts.filter(isThoughtOrToolCall)
  const ofSteps = steps.reduce((sum, { duration = 0 }) => sum + duration, 0)
  const time = Math.max(msg.generationDuration ?? 0, ofSteps)
  return (
    <button
      type="button"
      aria-expanded={!collapse.isCollapsed}
      className={`flex w-fit items-center gap-1.5 rounded-sm text-sm text-tint-tertiary hover:text-tint-primary ${collapse.isHeaderBelow ? 'order-last' : ''}`}
      onClick={collapse.toggle}
    >
      <IconClock size={15} />
      {time >= 1000
        ? t('Worked for {{time}}', { time: formatElapsedTime(time) })
        : t('{{count}} steps', { count: steps.length })}
      <FoldMark isOpen={!collapse.isCollapsed} />
    </button>
  )
}
