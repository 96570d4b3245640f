import { formatElapsedTime, MIN_STEP_DURATION_MS, useThinkingTimer } from '../timeline-layout/step-timing'

interface StepTimeProps {
  startTime?: number
  /** Once the step is over. */
  duration?: number
  isRunning: boolean
}

/** How long a step took, or takes so far. It counts by itself, so that the step is not drawn ten times a second. */
export function StepTime({ startTime, duration, isRunning }: StepTimeProps) {
  const sinceStart = useThinkingTimer(startTime, isRunning)
  const time = duration || sinceStart
  return time >= MIN_STEP_DURATION_MS && <span className="text-xs tabular-nums">{formatElapsedTime(time)}</span>
}
