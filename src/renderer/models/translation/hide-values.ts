import { escapeRegExp } from 'es-toolkit'
import { sanitizeText } from '../../../shared/crash-reports/sanitize'

export interface HiddenValues {
  /** The sentence alone, with a number in braces wherever something stays here. */
  sent: string
  /** Nothing when the translation has lost a value or has one twice. */
  putBack(translation: string): string | undefined
}

/**
 * Reports of failures hold keys, folders and people's own words, which are none of a translation service's business. Only
 * what reads as plain words leaves: paths, quotations, `kept` texts and whatever else is no word wait here for their place.
 */
export function hideValues(text: string, kept: readonly string[] = []): HiddenValues {
  const values: string[] = []
  const hide = (value: string) => `{${values.push(value) - 1}}`
  const whole = kept.map(value => `(?<![\\p{L}\\p{N}])${escapeRegExp(value)}(?![\\p{L}\\p{N}])`)
  const wholes = new RegExp(`(${[...whole, PATH, QUOTATION].join('|')})`, 'u')
  const sent = sanitizeText(text)
    .split(wholes)
    .map((part, index) =>
      index % 2 === 1 ? hide(part) : part.replace(INNER, word => (PLAIN_WORD.test(word) ? word : hide(word))),
    )
    .join('')
  return {
    sent,
    putBack(translation) {
      const numbers = [...translation.matchAll(PLACE)].map(([, number]) => Number(number))
      const isWhole = numbers.length === values.length && new Set(numbers).size === values.length
      return isWhole ? translation.replace(PLACE, (place, number) => values[number] ?? place) : undefined
    },
  }
}

export const hasWords = (sent: string) => /\p{L}/u.test(sent)

const PLACE = /\{\s*(\d+)\s*\}/g

/** Folders may have blanks in their names, so all between the first and the last slash of a line belongs to it. */
const PATH = String.raw`(?<![\p{L}\p{N}])(?:[A-Za-z]:|~)?[\\\/].*[\\\/]\S*`
const QUOTATION = String.raw`"[^"\n]*"|“[^“”\n]*”|\x60[^\x60\n]*\x60|(?<![\p{L}\p{N}])'[^'\n]*'(?![\p{L}\p{N}])`

/** What stands between blanks, without the marks of the sentence around it. */
const INNER = /[^\s.,:;!?()[\]"'…](?:\S*[^\s.,:;!?()[\]"'…])?/gu
const PLAIN_WORD =
  /^(?:\d{1,4}|(?:\p{Lu}?[\p{Ll}\p{Lo}\p{M}]+|\p{Lu}+)(?:[-'’](?:\p{Lu}?[\p{Ll}\p{Lo}\p{M}]+|\p{Lu}+))*|[–—&+])$/u
