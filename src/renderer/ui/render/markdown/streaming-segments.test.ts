/*
 * Follows new text from its offsets in the source to the elements that fade in. The first test
 * passes each result of findSegments on as what was seen before, with times set by hand; the
 * second wraps the segments into parsed blocks.
 */
import type { Element } from 'hast'
import { expect, test } from 'vitest'
import { parseGrowingText } from './growing-markdown'
import { findSegments, type Seen } from './streaming-segments'
import { wrapStreamingSegments } from './wrap-streaming-segments'

const unseen: Seen = { segments: [], text: undefined }

test('each new stretch fades for itself and is forgotten 350 ms later, when more text comes', () => {
  const grow = (seen: Seen, text: string, now: number) => ({ text, segments: findSegments(seen, text, now) })
  const first = grow(unseen, 'Hello', 1000)
  const second = grow(first, 'Hello, you', 1350)
  // At 1350 the first stretch is exactly 350 ms old and still kept; at 1351 it is dropped.
  expect(second.segments.map(segment => segment.key)).toEqual(['0-5', '5-10'])
  // The same text gives back the same array, however late it is.
  expect(grow(second, 'Hello, you', 9000).segments).toBe(second.segments)
  expect(grow(second, 'Hello, you!', 1351).segments.map(segment => segment.key)).toEqual(['5-10', '10-11'])
  expect(grow(second, 'Hello, me', 1351).segments).toEqual([])
})

test('new text is wrapped where it stands; code, formulas and what is old stay whole', () => {
  const source = 'Old **new\n\n- old\n\nSome **bold** `code` $x$ &amp; more'
  const { blocks } = parseGrowingText(source, { math: true, generating: true })
  // The first 20 characters end after "So", so the only segment begins within that word.
  const segments = findSegments({ segments: [], text: source.slice(0, 20) }, source, 0)
  const wrapped = blocks.flatMap(block => wrapStreamingSegments(block, segments))
  expect(wrapped[1]).toBe(blocks[1])
  // The text with the entity is new too but stays unwrapped: decoded, it is shorter than its place
  // in the source.
  expect(describe(wrapped[2] as Element)).toBe(
    'So[me ]<strong>[bold]</strong>[ ]<code>code</code>[ ]<code>x</code> & more',
  )
})

function describe({ children }: Element): string {
  return children
    .map(child => {
      if (child.type !== 'element') return child.type === 'text' ? child.value : ''
      const inner = describe(child)
      return 'data-streaming-fade-key' in child.properties
        ? `[${inner}]`
        : `<${child.tagName}>${inner}</${child.tagName}>`
    })
    .join('')
}
