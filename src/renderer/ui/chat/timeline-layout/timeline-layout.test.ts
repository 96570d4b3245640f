/*
 * Checks how the parts of a message are grouped into steps and folded, and how a preview is cut.
 * Parts go in as a string of letters and the layout comes out as one, so a table row reads as
 * input, streaming flag, expanded form and collapsed form.
 */
import { expect, test } from 'vitest'
import type { MessageContentPart } from '../../../../shared/session/message'
import { getMessagePreviewText } from './preview-text'
import { createCollapsedDisplayGroups, createMessageTimelineLayout, type DisplayItem } from './timeline-layout'

/** "t" is a text, "r" a thought, "c" a tool call, "i" an image, "p" a text for the provider only. */
function parts(letters: string): MessageContentPart[] {
  // The index serves as text, key or call id, so that two parts of the same kind still differ.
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
  // No letter makes the two kinds written as "?", so one in a result would stand out as a
  // mismatch.
  const letters = { text: 't', reasoning: 'r', 'tool-call': 'c', image: 'i', info: '?', 'agent-mode-suggestion': '?' }
  return items
    .map(item =>
      item.type === 'step_group' ? `[${item.parts.map(part => letters[part.type]).join('')}]` : letters[item.type],
    )
    .join('')
}

// In "rtct" the text between the steps joins their group and the last text stays outside; folded,
// only that text is left. In "cict" the image splits the group. In "icr" nothing follows the last
// step, so folding keeps that step: "i[r]". The two "tr" rows differ only in the flag: false
// leaves the text before the step outside, undefined takes it in.
test.each([
  ['rtct', undefined, '[rtc]t', 't'],
  ['cict', undefined, '[c]i[c]t', 'it'],
  ['rcit', true, '[rc]it', 'it'],
  ['tctc', true, '[tctc]', '[c]'],
  ['icr', true, 'i[cr]', 'i[r]'],
  ['rpt', true, '[r]t', 't'],
  ['tr', false, 't[r]', '[r]'],
  ['tr', undefined, '[tr]', '[r]'],
  ['tti', true, 'tti', 'tti'],
  ['', true, '', ''],
])('%s (streamed: %s) stands as %s and folds to %s', (letters, isStreamingMode, expanded, collapsed) => {
  const layout = createMessageTimelineLayout(parts(letters), isStreamingMode)
  expect(write(layout.groupedContentParts)).toBe(expanded)
  // Folding starts from the ordered parts and the last step's index, not from the groups checked
  // above.
  expect(write(createCollapsedDisplayGroups(layout.orderedContentParts, layout.lastStepIndex))).toBe(collapsed)
})

// The limit seen here is 300 characters without the line break: 250 from the first part leave 50
// for the second and none for the third.
test('a preview is cut at its length over all parts', () => {
  const text = (length: number): MessageContentPart => ({ type: 'text', text: 'a'.repeat(length) })
  expect(getMessagePreviewText({ contentParts: [text(250), text(100), text(5)] })).toBe(
    `${'a'.repeat(250)}\n${'a'.repeat(50)}`,
  )
  expect(getMessagePreviewText({ contentParts: parts('ri') })).toBe('[image]')
})
