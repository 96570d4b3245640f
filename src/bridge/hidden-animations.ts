import type { Connection } from './connection'

/** The browser does not notice that its window is hidden, and would go on drawing every animation for nobody. */
export function stopHiddenAnimations({ on }: Pick<Connection, 'on'>): void {
  const stopped = new CSSStyleSheet()
  stopped.replaceSync('*, ::before, ::after { animation-play-state: paused !important }')
  on('frame:shown', shown => {
    const others = document.adoptedStyleSheets.filter(sheet => sheet !== stopped)
    document.adoptedStyleSheets = shown ? others : [...others, stopped]
  })
}
