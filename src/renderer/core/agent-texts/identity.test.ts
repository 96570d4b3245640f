/*
 * Pins down how the texts at the top of the system prompt are emptied, cut and worded.
 */
import { expect, test } from 'vitest'
import { boundCopilotPersona, extractSoulContent, formatPlatform, truncateWithMarker } from './identity'

// A single line of real text keeps the whole content, so "> Hint" survives in the second row.
// Comments go before the lines are judged, even those that span two lines.
test.each([
  ['a template that nobody has filled in', '# Soul\n\n> Who are you?\n<!-- One line\nis enough -->\n', ''],
  ['one line of text', '# Soul\n> Hint\nBe kind. <!-- always -->\n', '# Soul\n> Hint\nBe kind.'],
  ['a tag that is no heading', '#kind', '#kind'],
  ['nothing', ' \n', ''],
])('a persona with %s', (_, text, content) => {
  expect(extractSoulContent(text)).toBe(content)
})

test('a long text is cut once, and never within a character', () => {
  const marker = '\n[Copilot truncated for context safety]'
  const cut = boundCopilotPersona(`  ${'x'.repeat(40_001)}`)
  expect(cut).toBe('x'.repeat(40_000) + marker)
  expect(boundCopilotPersona(cut)).toBe(cut)
  // The emoji takes two UTF-16 units, so a limit of 3 would split it and the cut falls back to
  // "ab". With a limit of 4 the text just fits.
  expect(truncateWithMarker('ab😀c', 3, 'Copilot')).toBe(`ab${marker}`)
  expect(truncateWithMarker('ab😀', 4, 'Copilot')).toBe('ab😀')
  expect(boundCopilotPersona(' \n')).toBeUndefined()
})

test.each([
  ['desktop', 'Mac', 'Desktop (macOS)'],
  ['desktop', 'Unknown', 'Desktop'],
  ['kiosk', 'Linux', 'Desktop (Linux)'],
  ['web', undefined, 'Web'],
])('the platform %s on %s', (type, system, text) => {
  expect(formatPlatform(type, system)).toBe(text)
})
