import { type MouseEvent, useEffect, useRef, useState } from 'react'
import { getLogger } from '../../../../platform/logging/logger'
import type { ActionMenuAction } from './action-menu-items'

const log = getLogger('action-menu')

/** Runs an entry's action, never twice at once. A failure is logged, and the entry is ready again in every case. */
export function useMenuAction(item: ActionMenuAction) {
  const [running, setRunning] = useState(false)
  const started = useRef(false)

  const run = async (event: MouseEvent) => {
    if (started.current) return
    started.current = true
    setRunning(true)
    try {
      await item.onClick(event)
    } catch (error) {
      log.error(`"${item.text}" failed:`, error)
    } finally {
      started.current = false
      setRunning(false)
    }
  }
  return { running, run }
}

/** True from the first click until the second, or until patience runs out. */
export function useArmed(patience = 5000) {
  const [armed, setArmed] = useState(false)
  useEffect(() => {
    if (!armed) return
    const timer = setTimeout(() => setArmed(false), patience)
    return () => clearTimeout(timer)
  }, [armed, patience])
  return [armed, setArmed] as const
}
