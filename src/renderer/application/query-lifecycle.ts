import { focusManager, onlineManager } from '@tanstack/react-query'

/** Where the query cache learns whether somebody looks at the window, and whether there is a network. */
export interface QueryLifecycle {
  focus?: LifecycleSource
  online?: LifecycleSource
}

interface LifecycleSource {
  getCurrent(): boolean | Promise<boolean>
  subscribe(changed: (value: boolean) => void): () => void
}

/** A window without the focus, or hidden in the tray, still counts as visible: only its own events tell. */
export const windowLifecycle: QueryLifecycle = {
  focus: {
    getCurrent: () => document.hasFocus(),
    subscribe(changed) {
      const events = new AbortController()
      addEventListener('focus', () => changed(true), events)
      addEventListener('blur', () => changed(false), events)
      return () => events.abort()
    },
  },
}

/** The returned function undoes it: the cache then finds out by itself again. */
export function bindQueryHostLifecycle({ focus, online }: QueryLifecycle): () => void {
  const wasOnline = onlineManager.isOnline()
  const undo = [
    focus &&
      follow(
        focus,
        value => focusManager.setFocused(value),
        () => focusManager.setFocused(undefined),
      ),
    online &&
      follow(
        online,
        value => onlineManager.setOnline(value),
        () => onlineManager.setOnline(wasOnline),
      ),
  ]
  return () => {
    for (const stop of undo.reverse()) stop?.()
  }
}

function follow(source: LifecycleSource, tell: (value: boolean) => void, reset: () => void): () => void {
  let isBound = true
  const readCurrent = async () => {
    const value = await source.getCurrent()
    if (isBound) tell(value)
  }
  readCurrent().catch(() => {}) // The state before stays until the source tells of a change.
  const unsubscribe = source.subscribe(tell)
  return () => {
    isBound = false
    unsubscribe()
    reset()
  }
}
