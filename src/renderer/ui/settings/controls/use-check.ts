import { useEffect, useRef, useState } from 'react'

/**
 * Tries out what people have entered. An answer to what has changed since counts for nothing. `ask` never throws: what
 * went wrong is an answer too.
 */
export function useCheck<Answer>(ask: (signal: AbortSignal) => Promise<Answer>) {
  const [answer, setAnswer] = useState<Answer>()
  const [isChecking, setChecking] = useState(false)
  const running = useRef<AbortController>(undefined)
  useEffect(() => () => running.current?.abort(), [])

  const forget = () => {
    running.current?.abort()
    setAnswer(undefined)
    setChecking(false)
  }
  const check = async () => {
    forget()
    const current = new AbortController()
    running.current = current
    setChecking(true)
    const given = await ask(current.signal)
    if (current.signal.aborted) return
    setAnswer(() => given)
    setChecking(false)
  }
  return { answer, isChecking, check, forget }
}
