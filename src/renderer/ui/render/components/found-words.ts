// Marks the words of a search wherever they stand, without a change to the page that holds them.
import { createContext, type RefObject, use, useEffectEvent, useLayoutEffect } from 'react'
import { escapeSearchInput } from '../../../core/session/search-messages'

const BLOCKS = 'p, li, td, th, pre, blockquote, h1, h2, h3, h4, h5, h6, div'

/** What people have looked for in a message, for all that could be folded in it. */
export const FoundWordsContext = createContext<string | undefined>(undefined)

/** Opens what is folded when people are led to words that it hides. They may fold it again. */
export function useOpenForFoundWords(holds: (words: string) => boolean, open: () => void): void {
  const words = use(FoundWordsContext)
  const look = useEffectEvent(() => {
    if (words && holds(words)) open()
  })
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each search
  useLayoutEffect(() => look(), [words])
}

const marked = createMarks()

/** Where texts can't be marked they stay as they are: in older browsers, and where Markdown becomes text without one. */
function createMarks(): Highlight | Set<AbstractRange> {
  if (!globalThis.CSS?.highlights) return new Set()
  const marks = new Highlight()
  CSS.highlights.set('found-words', marks)
  return marks
}

/** Every place where the element says these words, in small letters or large ones, also half in bold. */
export function findWords(element: Element, words: string): Range[] {
  const pieces: { node: Node; start: number }[] = []
  let text = ''
  let block: Element | null | undefined
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    const around = node.parentElement?.closest(BLOCKS)
    if (around !== block) text += '\n' // No word goes on in the next paragraph.
    block = around
    pieces.push({ node, start: text.length })
    text += node.nodeValue ?? ''
  }
  const place = (offset: number): [Node, number] => {
    const { node, start } = pieces.findLast(piece => piece.start <= offset) ?? { node: element, start: offset }
    return [node, offset - start]
  }
  return [...text.matchAll(new RegExp(escapeSearchInput(words), 'gi'))].map(({ 0: found, index }) => {
    const range = new Range()
    range.setStart(...place(index))
    const [last, offset] = place(index + found.length - 1)
    range.setEnd(last, offset + 1)
    return range
  })
}

/** Keeps the words marked while the element is on the page, whatever is drawn in it later, such as coloured code. */
export function useFoundWords(element: RefObject<Element | null>): string | undefined {
  const words = use(FoundWordsContext)
  useLayoutEffect(() => {
    const { current } = element
    if (!current || !words) return
    let ranges: Range[] = []
    const unmark = () => {
      for (const range of ranges) marked.delete(range)
    }
    const mark = () => {
      unmark()
      ranges = findWords(current, words)
      for (const range of ranges) marked.add(range)
    }
    mark()
    const observer = new MutationObserver(mark)
    observer.observe(current, { childList: true, subtree: true, characterData: true })
    return () => {
      observer.disconnect()
      unmark()
    }
  }, [element, words])
  return words
}
