import { useEffect, useRef, useState } from 'react'

type Rollback = () => Promise<unknown>

export interface UndoableThreadStart {
  /** A thread is just being begun or taken back. */
  pending: boolean
  canRollback: boolean
  start(): Promise<void>
  rollback(): Promise<void>
  /** Something was said in the new thread. */
  dismissUndo(): void
}

const OFFER_MILLISECONDS = 5000

/** Begins threads, and offers for a moment to take that back. `create` gives the way back where there is one. */
export function useUndoableThreadStart(
  create: () => Promise<Rollback | undefined>,
  onError: (error: unknown) => void,
): UndoableThreadStart {
  const [offer, setOffer] = useState<{ rollback: Rollback }>()
  const [pending, setPending] = useState(false)
  /** The one that may still make an offer; known at once, also to a second click before anything is drawn again. */
  const running = useRef<{ isDismissed: boolean }>(undefined)

  useEffect(() => {
    const timer = offer && setTimeout(() => setOffer(undefined), OFFER_MILLISECONDS)
    return () => clearTimeout(timer)
  }, [offer])

  const run = async (action: () => Promise<Rollback | undefined>) => {
    if (running.current) return
    const run = { isDismissed: false }
    running.current = run
    setPending(true)
    setOffer(undefined)
    try {
      const rollback = await action()
      if (rollback && !run.isDismissed) setOffer({ rollback })
    } catch (error) {
      onError(error)
    } finally {
      running.current = undefined
      setPending(false)
    }
  }
  return {
    pending,
    canRollback: offer !== undefined,
    start: () => run(create),
    rollback: () =>
      run(async () => {
        await offer?.rollback()
        return undefined
      }),
    dismissUndo() {
      setOffer(undefined)
      if (running.current) running.current.isDismissed = true
    },
  }
}
