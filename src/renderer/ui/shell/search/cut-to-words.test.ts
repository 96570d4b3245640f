/*
 * Checks what `cutToWords` keeps of a message: which parts stay, where a long text begins and
 * ends, and whether an open code block gets its first line back.
 */
import { expect, test } from 'vitest'
import type { MessageContentPart } from '../../../../shared/session/message'
import { cutToWords } from './cut-to-words'

/**
 * Has 289 characters. "A tide." with one such paragraph below makes 298; a second would make 589,
 * more than the 500 allowed.
 */
const paragraph = 'The boats lie in the harbour until the water rises again. '.repeat(5).trim()
const many = (count: number) => `${paragraph}\n\n`.repeat(count)
const text = (text: string): MessageContentPart => ({ type: 'text', text })

test.each<[string, MessageContentPart[], string[]]>([
  ['a short text stays whole', [text('At dawn.\n\nThe Tide turns.')], ['At dawn.\n\nThe Tide turns.']],
  ['a long one begins with the paragraph', [text(`${many(9)}A tide.\n\n${many(9)}`)], [`A tide.\n\n${paragraph}`]],
  [
    'steps and other texts are left out',
    [text('At dawn'), { type: 'reasoning', text: 'tide' }, text('tide')],
    ['tide'],
  ],
  ['code stays code', [text(`${many(9)}\`\`\`js\nrun()\n\ntide()\n\`\`\``)], ['```js\ntide()\n```']],
  ['code that is over does not count', [text(`\`\`\`\na\n\`\`\`\n\n${many(9)}tide`)], ['tide']],
])('%s', (_, contentParts, shown) => {
  const { contentParts: parts } = cutToWords({ id: '1', role: 'assistant', contentParts }, 'tide')
  expect(parts).toEqual(shown.map(text))
})

test('a paragraph without an end is cut between words, and no character in two', () => {
  const words = `${'high water '.repeat(500)}tide${'🌊'.repeat(500)}`
  const [part] = cutToWords({ id: '1', role: 'user', contentParts: [text(words)] }, 'TIDE').contentParts
  const shown = part?.type === 'text' ? part.text : ''
  // With the `u` flag, half of a surrogate pair does not match the wave, so a character cut in two
  // fails here.
  expect(shown).toMatch(/^… (high|water) .*tide🌊+ …$/u)
  // Up to 500 characters, and two for each mark of a cut.
  expect(shown.length).toBeLessThan(520)
})
