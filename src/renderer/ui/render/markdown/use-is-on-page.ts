import { useSyncExternalStore } from 'react'

/** False where a text is written to a file: nothing can be drawn later there. */
export function useIsOnPage(): boolean {
  return useSyncExternalStore(
    subscribeToNothing,
    () => true,
    () => false,
  )
}

const subscribeToNothing = () => () => undefined
