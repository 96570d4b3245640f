// How long the steps of a reply take, while they run and afterwards.
import { useEffect, useState } from 'react'

/** Shorter steps show no time. */
export const MIN_STEP_DURATION_MS = 2000

const REFRESH_MS = 100

/** The milliseconds since the start, kept up to date while the step is active, and otherwise 0. */
export function useThinkingTimer(startTime: number | undefined, active: boolean): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!active || !startTime) return undefined
    setNow(Date.now())
    const timer = setInterval(() => setNow(Date.now()), REFRESH_MS)
    return () => clearInterval(timer)
  }, [active, startTime])
  return active && startTime ? Math.max(0, now - startTime) : 0
}

/** "0.0s" below a second, then "12.3s", "2m 5s". */
export function formatElapsedTime(milliseconds: number): string {
  const seconds = milliseconds / 1000
  if (seconds < 1) return '0.0s'
  if (seconds < 60) return `${seconds.toFixed(1)}s`
  const rest = Math.floor(seconds % 60)
  return `${Math.floor(seconds / 60)}m${rest ? ` ${rest}s` : ''}`
}
