// What a change of a text has brought into it.

/** `replaced` tells whether something had to go for it. */
export function findAddedText(before: string, after: string): { added: string; replaced: boolean } {
  let start = 0
  while (start < before.length && after[start] === before[start]) start++
  let end = 0
  while (end < before.length - start && after.at(-1 - end) === before.at(-1 - end)) end++
  return { added: after.slice(start, Math.max(start, after.length - end)), replaced: start + end < before.length }
}

/** In characters: people take in as much at a glance. */
const LONGEST_GLANCE = 200

/**
 * Whether something has come into the text that others may have written. People type letter by letter; all else comes at
 * once, whether it was pasted, dropped or brought back. An address alone says what it is.
 */
export function bringsTextOfOthers(before: string, after: string): boolean {
  if (after.length <= LONGEST_GLANCE) return false
  const added = findAddedText(before, after).added.trim()
  return added.length > LONGEST_GLANCE && !/^https?:[!-~]+$/.test(added)
}
