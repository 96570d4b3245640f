import type { Connection } from './connection'

const MOVES_SEEN_AFTER_MS = 500

/** Tells the main process where the window is, whether it has the focus, and whether the system is dark. */
export function reportState({ invoke, on }: Connection): void {
  const dark = matchMedia('(prefers-color-scheme: dark)')
  let last = ''
  const report = () => {
    const state = {
      focused: document.hasFocus(),
      dark: dark.matches,
      place: [screenX, screenY, outerWidth, outerHeight, innerHeight].join(' '),
    }
    const text = JSON.stringify(state)
    if (text === last) return
    last = text
    void invoke('frame:report', state)
  }
  // These events come before the page's own state has changed.
  for (const event of ['focus', 'blur', 'resize', 'visibilitychange']) addEventListener(event, () => setTimeout(report))
  dark.addEventListener('change', report)
  setInterval(report, MOVES_SEEN_AFTER_MS) // no event tells of a moved window
  on('frame:shown', shown => {
    if (!shown) return
    last = '' // its focus was lost meanwhile
    report()
  })
  report()
}
