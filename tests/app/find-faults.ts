// Looks over a screen for what shuts people out or gets into their way: unreadable colours, controls without a name, pages
// that are too wide, texts that their box cuts or tears, addresses that pop up under the pointer.
import type axe from 'axe-core'
import type { Page } from 'playwright'

/** One line for each: what is wrong, and the element where it is. The page has axe, and these texts are the program's. */
export function findFaults(page: Page, ownTexts: readonly string[] = []): Promise<string[]> {
  return page.evaluate(async texts => {
    const { violations } = await (globalThis as unknown as { axe: typeof axe }).axe.run()
    const faults = violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
    const isTooWide = (element: Element) =>
      element.scrollWidth > element.clientWidth && /auto|scroll/.test(getComputedStyle(element).overflowX)
    /** Names and whatever else people write may be of any length; the program's own words have to fit. */
    const ownWords = new Set(texts)
    const isOwn = (text: string) => text.split(' · ').some(part => ownWords.has(part.trim()))
    const range = document.createRange()
    const pen = document.createElement('canvas').getContext('2d')!
    const isCut = (element: Element) => {
      if (element instanceof HTMLInputElement) {
        const { font, paddingLeft, paddingRight } = getComputedStyle(element)
        pen.font = font
        const words = element.value || element.placeholder
        const room = element.clientWidth - Number.parseFloat(paddingLeft) - Number.parseFloat(paddingRight)
        return isOwn(words) && pen.measureText(words).width > room + 1
      }
      return [...element.childNodes].some(node => {
        if (!(node instanceof Text && isOwn(node.data))) return false
        range.selectNodeContents(node)
        const text = range.getBoundingClientRect()
        for (let box: Element | null = element; box; box = box.parentElement) {
          const { overflowX, position } = getComputedStyle(box)
          const { left, right, top, bottom, width } = box.getBoundingClientRect()
          if (/auto|scroll/.test(overflowX) || width <= 1) return false // People can scroll there, or only hear it.
          const isOutside = text.right <= left || text.left >= right || text.bottom <= top || text.top >= bottom
          if (/hidden|clip/.test(overflowX) && !isOutside && (text.left < left - 1 || text.right > right + 1))
            return true
          if (position === 'fixed') return false
        }
        return false
      })
    }
    const isTorn = (element: Element) =>
      [...element.childNodes].some(node => {
        if (!(node instanceof Text && isOwn(node.data))) return false
        return [...node.data.matchAll(/[\p{Script=Latin}\p{Script=Cyrillic}\p{Script=Arabic}]+/gu)].some(word => {
          range.setStart(node, word.index)
          range.setEnd(node, word.index + word[0].length)
          const [first, ...more] = range.getClientRects()
          return more.some(({ top }) => first && top > first.bottom - 4)
        })
      })
    const seen = [...document.querySelectorAll(':not(pre, textarea, [type=hidden])')]
    const others: [fault: string, has: (element: Element) => boolean][] = [
      ['scrolls sideways', isTooWide],
      ['is cut by its box', isCut],
      ['tears a word apart', isTorn],
      ['shows its address', element => element.matches('a[href]') && !element.closest('[data-testid=message-content]')],
      ['is slow to draw', element => getComputedStyle(element).backdropFilter !== 'none'],
    ]
    const further = others.flatMap(([fault, has]) => seen.filter(has).map(({ outerHTML }) => `${fault}: ${outerHTML}`))
    return (
      [...faults, ...further]
        // An open list belongs to its field, a tooltip to what lies under the pointer.
        .filter(fault => !/^region: <div[^>]* (data-position=|role="tooltip")/.test(fault))
        .map(fault => fault.slice(0, 250))
    )
  }, ownTexts)
}
