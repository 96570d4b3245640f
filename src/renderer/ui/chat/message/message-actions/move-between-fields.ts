// Several fields that are written in as if they were one text.
import type { KeyboardEvent } from 'react'

/** An arrow that leads out of a field leads into the one beside it, and so does Backspace, which deletes nothing there. */
export function moveBetweenFields(event: KeyboardEvent<HTMLTextAreaElement>): void {
  const { key, currentTarget: field } = event
  if (event.shiftKey || event.ctrlKey || event.metaKey || event.altKey) return
  if (field.selectionStart !== field.selectionEnd) return
  const isRightToLeft = getComputedStyle(field).direction === 'rtl'
  const back = ['ArrowUp', 'Backspace', isRightToLeft ? 'ArrowRight' : 'ArrowLeft']
  const on = ['ArrowDown', isRightToLeft ? 'ArrowLeft' : 'ArrowRight']

  const fields = [...(field.closest('[role=dialog]')?.querySelectorAll('textarea') ?? [])]
  const index = fields.indexOf(field)
  const before = field.selectionStart === 0 && back.includes(key) ? fields[index - 1] : undefined
  const after = field.selectionEnd === field.value.length && on.includes(key) ? fields[index + 1] : undefined
  if (!before && !after) return
  event.preventDefault()
  before?.focus()
  placeCaretAtEnd(before)
  after?.focus()
  after?.setSelectionRange(0, 0)
}

export function placeCaretAtEnd(field: HTMLTextAreaElement | null | undefined): void {
  field?.setSelectionRange(field.value.length, field.value.length)
}
