// What people have sent lately, in all chats: the arrow keys bring it back into an empty box.
import type { KeyboardEvent } from 'react'
import { z } from 'zod'
import type { Draft } from '../../../platform/ui-state/drafts'
import { keepLocally, readLocally } from '../../../platform/ui-state/local-storage'

const KEY = 'input-box-history'
const MAX_ENTRIES = 20
/** Whole documents would fill the storage that drafts are kept in. */
const MAX_LENGTH = 20_000

export function addToInputHistory(text: string): void {
  if (!text.trim() || text.length > MAX_LENGTH) return
  const others = readInputHistory().filter(entry => entry !== text)
  keepLocally(KEY, [text, ...others].slice(0, MAX_ENTRIES))
}

/**
 * The text that takes the place of the one in the box: an older one for 1, a newer one for -1, the same at either end.
 * Nothing when people have written the text themselves.
 */
function findInInputHistory(text: string, step: 1 | -1): string | undefined {
  const history = readInputHistory()
  const index = history.indexOf(text)
  if (text && index === -1) return undefined
  return history[index + step] ?? text
}

/** The latest first. */
const readInputHistory = () => readLocally(KEY, z.array(z.string())) ?? []

/** With the arrow keys, from an empty box on. What the history gives stands there selected, so that the next key goes on. */
export function walkThroughHistory(event: KeyboardEvent<HTMLTextAreaElement>, draft: Draft): void {
  const { key, shiftKey, ctrlKey, altKey, metaKey, currentTarget: field } = event
  const isArrow = key === 'ArrowUp' || key === 'ArrowDown'
  if (!isArrow || shiftKey || ctrlKey || altKey || metaKey || field.readOnly) return
  if (field.selectionStart !== 0 || field.selectionEnd !== field.value.length) return
  const text = findInInputHistory(field.value, key === 'ArrowUp' ? 1 : -1)
  if (text === undefined) return
  event.preventDefault()
  draft.setText(text)
  field.select()
}
