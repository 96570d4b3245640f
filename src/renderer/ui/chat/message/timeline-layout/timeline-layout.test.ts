/*
 * Checks how a reply's parts are grouped, folded and previewed. Letters stand for parts and
 * brackets for step groups, so each case is one short row: the letters become parts, the layout
 * runs, and its result is written back as letters.
 */
import { expect, test } from 'vitest'
import type { MessageContentPart } from '../../../../../shared/session/message'
import { getMessagePreviewText } from './preview-text'
import { createCollapsedDisplayGroups, createMessageTimelineLayout, type DisplayItem } from './timeline-layout'

/** "t" is a text, "r" a thought, "c" a tool call, "i" an image, "p" a text for the provider only. */
function parts(letters: string): MessageContentPart[] {
  // The index serves as text, key or call id, so that no two parts are alike. Any letter not named
  // becomes a tool call.
  return [...letters].map((letter, index): MessageContentPart => {
    if (letter === 't') return { type: 'text', text: `${index}` }
    if (letter === 'p') return { type: 'text', text: `${index}`, protocolOnly: true }
    if (letter === 'r') return { type: 'reasoning', text: `${index}` }
    if (letter === 'i') return { type: 'image', storageKey: `${index}` }
    return { type: 'tool-call', state: 'result', toolCallId: `${index}`, toolName: 'search' }
  })
}

/** A group of steps stands in brackets. */
function write(items: readonly DisplayItem[]): string {
  const letters = { text: 't', reasoning: 'r', 'tool-call': 'c', image: 'i', info: '?', 'agent-mode-suggestion': '?' }
  return items
    .map(item =>
      item.type === 'step_group' ? `[${item.parts.map(part => letters[part.type]).join('')}]` : letters[item.type],
    )
    .join('')
}

// In "cict" the last step is at index 2, so the fold keeps the text after it and the image before
// it: "it". In "icr" nothing follows the last step, so that step stays, after the image.
test.each([
  ['rtct', '[r]t[c]t', 't'],
  ['cict', '[c]i[c]t', 'it'],
  ['rcit', '[rc]it', 'it'],
  ['tctc', 't[c]t[c]', '[c]'],
  ['icr', 'i[cr]', 'i[r]'],
  ['rpt', '[r]t', 't'],
  ['tr', 't[r]', '[r]'],
  ['tti', 'tti', 'tti'],
  ['', '', ''],
])('%s stands as %s and folds to %s', (letters, expanded, collapsed) => {
  const layout = createMessageTimelineLayout(parts(letters))
  expect(write(layout.groupedContentParts)).toBe(expanded)
  expect(write(createCollapsedDisplayGroups(layout.orderedContentParts, layout.lastStepIndex))).toBe(collapsed)
})

test('a preview is cut at its length over all parts', () => {
  const text = (length: number): MessageContentPart => ({ type: 'text', text: 'a'.repeat(length) })
  // The first text leaves 50 of the 300, the second is cut to those 50, and the third is never
  // reached. The line break between them is not counted.
  expect(getMessagePreviewText({ contentParts: [text(250), text(100), text(5)] })).toBe(
    `${'a'.repeat(250)}\n${'a'.repeat(50)}`,
  )
  expect(getMessagePreviewText({ contentParts: parts('ri') })).toBe('[image]')
})
