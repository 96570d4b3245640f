const CONTROLS =
  'a, button, input, label, select, summary, textarea, [role="button"], [role="menuitem"], [role="option"]'

/**
 * What people press often makes way for something else: the next row moves up, "Stop" turns into "Send", "Delete" into
 * "Confirm?". The second click of a double click would hit that, though it was meant for what the first one hit.
 */
export function guardDoubleClicks(): () => void {
  let pressed: ReturnType<typeof findControl>
  const check = (event: MouseEvent) => {
    const control = findControl(event.target)
    if (event.detail < 2) {
      pressed = control
    } else if (control && (control.element !== pressed?.element || control.name !== pressed.name)) {
      event.preventDefault()
      event.stopPropagation()
    }
  }
  window.addEventListener('click', check, true)
  return () => window.removeEventListener('click', check, true)
}

/** A label presses its field, so both count as one. */
function findControl(target: EventTarget | null) {
  const found = target instanceof Element ? target.closest(CONTROLS) : null
  const element = found instanceof HTMLLabelElement ? (found.control ?? found) : found
  return element ? { element, name: element.ariaLabel ?? element.textContent } : undefined
}
