// The message input as others reach it: it takes the focus whenever that disturbs nobody.

export const InputBoxID = 'input-box'
export const messageInputID = 'message-input'

export function focusMessageInput(): void {
  findMessageInput()?.focus()
}

/** When what had the focus is gone, or can't be reached any more, people write on. */
export function focusMessageInputIfLost(): void {
  const { activeElement } = document
  if (!activeElement || activeElement === document.body || activeElement.closest('[inert]')) focusMessageInput()
}

export function blurMessageInput(): void {
  findMessageInput()?.blur()
}

export function setMessageInputCursorToEnd(): void {
  const input = findMessageInput()
  if (!(input instanceof HTMLTextAreaElement)) return
  input.setSelectionRange(input.value.length, input.value.length)
  // The field grows with its text, a moment later.
  setTimeout(() => input.scrollTo({ top: input.scrollHeight }), 20)
}

/** Not while a dialog is open, nor while something is written elsewhere. */
export function shouldAutoFocusMessageInput(): boolean {
  if (hasVisibleDialog()) return false
  const focused = document.activeElement
  return !focused || focused.id === messageInputID || !isEditableElement(focused)
}

/** One that fades away counts no more. `kind` narrows down which ones count. */
export const hasVisibleDialog = (kind = ''): boolean => isAnyVisible(`[role="dialog"]${kind}`)

/** Dialogs that fade away are `inert`; menus have been told already to be transparent. */
const isAnyVisible = (selector: string) =>
  [...document.querySelectorAll<HTMLElement>(`:is(${selector}):not([inert], [inert] *)`)].some(
    element => element.style.opacity !== '0' && isVisible(element),
  )

/**
 * What people type while nothing takes letters belongs into the message box. The browser writes a letter where the focus
 * is once everybody has heard of the key, so this one is the first to arrive.
 */
export function typeInMessageInput(event: KeyboardEvent): void {
  const { activeElement } = document
  const isFree = !activeElement || !isEditableElement(activeElement)
  if (isFree && writesLetter(event) && !isAnyVisible('[role="dialog"], [role="menu"], [role="listbox"]')) {
    focusMessageInput()
  }
}

/** An accent comes with its letter. A blank scrolls the page, or presses a button. */
function writesLetter(event: KeyboardEvent): boolean {
  const { key, ctrlKey, altKey, metaKey } = event
  const isCommand = metaKey || ((ctrlKey || altKey) && !event.getModifierState('AltGraph'))
  return !isCommand && key !== ' ' && [...key].length === 1
}

export function isEditableElement(element: Element): boolean {
  return element.matches('input, textarea, select') || (element instanceof HTMLElement && element.isContentEditable)
}

/** Neither the element nor anything around it is hidden, be it only from screen readers. */
export function isVisible(element: Element): boolean {
  for (let current: Element | null = element; current; current = current.parentElement) {
    const { display, visibility } = getComputedStyle(current)
    const isHidden = current.hasAttribute('hidden') || current.getAttribute('aria-hidden') === 'true'
    if (isHidden || display === 'none' || visibility === 'hidden' || visibility === 'collapse') return false
  }
  return true
}

function findMessageInput(): HTMLElement | null {
  return document.getElementById(messageInputID)
}
