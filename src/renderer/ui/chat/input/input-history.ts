// What people have sent lately, in all chats: the arrow keys bring it back into an empty box.
import { z } from 'zod'
import { getLogger } from '../../../platform/logging/logger'

const KEY = 'input-box-history'
const MAX_ENTRIES = 20
/** Whole documents would fill the storage that drafts are kept in. */
const MAX_LENGTH = 20_000

const HistorySchema = z.array(z.string())
const log = getLogger('input-history')

export function addToInputHistory(text: string): void {
  if (!text.trim() || text.length > MAX_LENGTH) return
  const others = readInputHistory().filter(entry => entry !== text)
  try {
    localStorage.setItem(KEY, JSON.stringify([text, ...others].slice(0, MAX_ENTRIES)))
  } catch (error) {
    log.warn('Failed to keep a sent text:', error)
  }
}

/**
 * The text that takes the place of the one in the box: an older one for 1, a newer one for -1, the same at either end.
 * Nothing when people have written the text themselves.
 */
export function findInInputHistory(text: string, step: 1 | -1): string | undefined {
  const history = readInputHistory()
  const index = history.indexOf(text)
  if (text && index === -1) return undefined
  return history[index + step] ?? text
}

/** The latest first. */
function readInputHistory(): string[] {
  try {
    return HistorySchema.parse(JSON.parse(localStorage.getItem(KEY) ?? '[]'))
  } catch (error) {
    log.warn('Failed to read the sent texts:', error)
    return []
  }
}
