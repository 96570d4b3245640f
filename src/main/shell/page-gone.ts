import type { ShellWindow } from './shell'

/** Runs whenever the page that a window shows has gone, be it loaded anew, crashed or closed. Gives the way to stop it. */
export function onPageGone(window: ShellWindow, run: () => void): () => void {
  // "ready" tells that the next one is there.
  const subscriptions = (['ready', 'crashed', 'closed'] as const).map(event => window.on(event, run))
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe()
  }
}
