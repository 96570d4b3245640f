/** With Control or Command these stay what they are: editing and zooming. */
const KEPT = 'acvxyz+-=0'
const DEBUG = 'ri'

/**
 * What the page leaves, the browser takes: it would open its own search bar, print dialog or a second window.
 * The page gets every key first, and sees it as nobody else's. Ctrl+W closes the window as its button does.
 */
export function keepBrowserKeysAway(debug: boolean, closeWindow: () => void): void {
  const belongsToBrowser = (event: KeyboardEvent) => {
    if (/^F\d+$/.test(event.key)) return event.key !== 'F11' && !(debug && event.key === 'F12')
    if (event.key === 'Escape') return event.shiftKey // its task manager
    if (!(event.ctrlKey || event.metaKey) || event.key.length !== 1) return false
    const letter = latinLetter(event)
    if (letter === 'c' && event.shiftKey) return !debug // opens the developer tools, and copies nothing
    return !KEPT.includes(letter) && !(debug && DEBUG.includes(letter))
  }
  addEventListener(
    'keydown',
    event => {
      if (!belongsToBrowser(event)) return
      if ((event.ctrlKey || event.metaKey) && latinLetter(event) === 'w' && !event.repeat) closeWindow()
      // A key that is stopped on its way has been used, and never arrives below.
      for (const stop of ['stopPropagation', 'stopImmediatePropagation'] as const) {
        event[stop] = () => {
          event.preventDefault()
          KeyboardEvent.prototype[stop].call(event)
        }
      }
    },
    true,
  )
  addEventListener('keydown', event => {
    if (belongsToBrowser(event)) event.preventDefault()
  })
}

/** With a Russian keyboard copying arrives as "с", which is no "c": there the place of the key counts. */
function latinLetter({ key, code }: KeyboardEvent): string {
  return ((key > '\x7f' && /^Key([A-Z])$/.exec(code)?.[1]) || key).toLowerCase()
}
