import type { ShellWindow } from './shell'

/** Runs whenever the page that a window shows has gone, be it loaded anew, crashed or closed. */
export function onPageGone(window: ShellWindow, run: () => void): void {
  window.on('ready', run) // the next one is there
  window.on('crashed', run)
  window.on('closed', run)
}
