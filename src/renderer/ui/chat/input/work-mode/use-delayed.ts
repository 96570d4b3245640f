import { useCallback, useEffect, useRef } from 'react'

/** One action that waits: the next one takes its place, and none comes when its control has gone. */
export function useDelayed() {
  const timer = useRef<number>(undefined)
  const cancel = useCallback(() => clearTimeout(timer.current), [])
  useEffect(() => cancel, [cancel])
  const delay = (action: () => void, milliseconds: number) => {
    cancel()
    timer.current = window.setTimeout(action, milliseconds)
  }
  return { delay, cancel }
}
