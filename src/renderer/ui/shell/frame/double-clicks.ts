const CONTROLS =
  'a, button, input, label, select, summary, textarea, [role="button"], [role="menuitem"], [role="option"]'

/**
 * What people press often makes way for something else: the next row moves up, "Stop" turns into "Send", "Delete" into
 * "Confirm?". The second click of a double click would hit that, though it was meant for what the first one hit. So would
 * an Enter that is held down, and answer a question before anybody has read it.
 */
export function guardDoubleClicks(): () => void {
  const checkClick = watchControls((event: MouseEvent) => event.detail > 1)
  const checkKey = watchControls((event: KeyboardEvent) => event.repeat)
  const pressKey = (event: KeyboardEvent) => event.key === 'Enter' && checkKey(event)
  window.addEventListener('click', checkClick, true)
  window.addEventListener('keydown', pressKey, true)
  return () => {
    window.removeEventListener('click', checkClick, true)
    window.removeEventListener('keydown', pressKey, true)
  }
}

/** What goes on with an earlier press counts only for the control that this one hit. */
function watchControls<Press extends Event>(goesOn: (event: Press) => boolean) {
  let pressed: ReturnType<typeof findControl>
  return (event: Press) => {
    const control = findControl(event.target)
    if (!goesOn(event)) {
      pressed = control
    } else if (control && (control.element !== pressed?.element || control.name !== pressed.name)) {
      event.preventDefault()
      event.stopPropagation()
    }
  }
}

/** A label presses its field, so both count as one. */
function findControl(target: EventTarget | null) {
  const found = target instanceof Element ? target.closest(CONTROLS) : null
  const element = found instanceof HTMLLabelElement ? (found.control ?? found) : found
  if (!element) return undefined
  const isText = element instanceof HTMLTextAreaElement // What is written in it is no name.
  return { element, name: element.ariaLabel ?? (isText ? '' : element.textContent) }
}
