import type { Element, ElementContent, Text } from 'hast'
import type { StreamingSegment } from './streaming-segments'

/** Wraps the new stretches of a text in elements that fade in. Code and formulas are never split. What holds nothing new stays the same object and need not be drawn again. */
export function wrapStreamingSegments(node: ElementContent, segments: readonly StreamingSegment[]): ElementContent[] {
  const from = segments[0]?.startOffset ?? Infinity
  if (node.position && (node.position.end.offset ?? 0) <= from) return [node]
  if (node.type === 'text') return splitText(node, segments)
  if (node.type !== 'element' || isIndivisible(node)) return [node]
  const children = node.children.flatMap(child => wrapStreamingSegments(child, segments))
  const isSame = children.length === node.children.length && children.every((child, at) => child === node.children[at])
  return [isSame ? node : { ...node, children }]
}

function isIndivisible(element: Element): boolean {
  return element.tagName === 'code' || element.tagName === 'pre' || getClassNames(element).some(isOfTypesetter)
}

const isOfTypesetter = (className: string) => className.includes('katex')

function getClassNames({ properties: { className } }: Element): string[] {
  return [className].flat().filter(name => typeof name === 'string')
}

function splitText(text: Text, segments: readonly StreamingSegment[]): ElementContent[] {
  const start = text.position?.start.offset
  const end = text.position?.end.offset
  // With an escape or an entity in it, its places in the source say nothing about its letters.
  if (start === undefined || end === undefined || end - start !== text.value.length) return [text]

  const pieces: ElementContent[] = []
  let cursor = 0
  const addPlain = (to: number) => {
    if (to > cursor) pieces.push({ type: 'text', value: text.value.slice(cursor, to) })
  }
  for (const segment of segments) {
    const from = Math.max(cursor, segment.startOffset - start)
    const to = Math.min(segment.endOffset - start, text.value.length)
    if (to <= from) continue
    addPlain(from)
    pieces.push(createAnimatedText(text.value.slice(from, to), segment, start + from))
    cursor = to
  }
  if (cursor === 0) return [text]
  addPlain(text.value.length)
  return pieces
}

/** Each stretch has a tag name of its own, so that its element is a new one and the fade begins with it. */
function createAnimatedText(value: string, { key }: StreamingSegment, start: number): Element {
  return {
    type: 'element',
    tagName: `parlane-streaming-fade-${key}`,
    properties: { 'data-streaming-fade-key': `${key}:${start}` },
    children: [{ type: 'text', value }],
  }
}
