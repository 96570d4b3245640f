import { memoize } from 'es-toolkit'
import { Fragment, memo, type ReactNode } from 'react'
import { useTranslate } from '../../../locales/translate'
import { findLookAlikes } from './look-alikes'

/**
 * What a model wants to run or change, shown so that it can't be taken for something else. Characters that can't be
 * seen, that turn others around, or that pass for the signs of a command stand there as their codes. Letters that look
 * like those of another alphabet name their own. Words that run from right to left keep their place,
 * but for whole sentences, which are read and written as their language is.
 */
export const ExactText = memo(({ text, isProse = false }: { text: string; isProse?: boolean }): ReactNode => {
  const pieces = splitExactText(text, isProse)
  const count = pieces.reduce((sum, { kind, text }) => sum + (kind === 'plain' ? findLookAlikes(text).length : 1), 0)
  if (count > MOST_PIECES) return text.replace(/[^\n\t -~]/gu, character => `<${nameCharacters(character)}>`)
  return pieces.map(({ kind, text }, index) => {
    // biome-ignore-start lint/suspicious/noArrayIndexKey: a piece is known by its place
    if (kind === 'plain') return <Words key={index} text={text} />
    if (kind === 'rightToLeft') return isProse ? text : <bdi key={index}>{text}</bdi>
    return <Mark key={index}>{nameCharacters(text)}</Mark>
    // biome-ignore-end lint/suspicious/noArrayIndexKey: see above
  })
})
ExactText.displayName = 'ExactText'

/** Nobody writes a command with more. It was made to stop the page, which then shows all strange letters as codes. */
const MOST_PIECES = 20_000

function Words({ text }: { text: string }): ReactNode {
  useTranslate() // The names of alphabets follow the language.
  return findLookAlikes(text).map(({ text, lookAlike }, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a piece is known by its place
    <Fragment key={index}>
      {lookAlike ? (
        <Mark>
          {text}{' '}
          <small className="select-none">
            <bdi>{nameAlphabet(lookAlike)}</bdi>
          </small>
        </Mark>
      ) : (
        text
      )}
    </Fragment>
  ))
}

const Mark = ({ children }: { children: ReactNode }) => (
  <span className="rounded-sm bg-wash-warning px-0.5 text-tint-warning">{children}</span>
)

export interface ExactPiece {
  /** Hidden pieces hold one character, once or several times. */
  kind: 'plain' | 'rightToLeft' | 'hidden'
  text: string
}

/** Line breaks, tabs and plain blanks are seen for what they are. */
const UNSEEN = /[^\P{C}\n\t]|[^\P{Z} ]|[\p{Default_Ignorable_Code_Point}\u2800]/u.source
/** They look like ; - . / : | ! \ or like plain letters, and are none. */
const PRETENDING =
  /[\u037e\u02d7\u2010\u2011\u2212\u2024\u2044\u2215\u29f8\u2236\ua789\u01c0\u2223\u01c3\u2216\u29f5\u0251\u0261\u{1d400}-\u{1d7ff}]/u
    .source
/** What sentences are written with: blanks of all widths, the joints of emojis, and those of Persian and Indian words. */
const ORDINARY =
  /\p{Zs}|(?<=\p{Extended_Pictographic})\ufe0f|(?<=\p{Extended_Pictographic}\ufe0f?|\p{Emoji_Modifier})\u200d(?=\p{Extended_Pictographic})|(?<=[\u0600-\u06ff\u0900-\u0dff])[\u200c\u200d](?=[\u0600-\u06ff\u0900-\u0dff])/u
    .source
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u.source
const findSpecial = (hidden: string) =>
  new RegExp(`(?<hidden>${hidden})\\k<hidden>*|(?:(?!${hidden})${RIGHT_TO_LEFT})+`, 'gu')
const IN_CODE = findSpecial(`${UNSEEN}|${PRETENDING}`)
const IN_PROSE = findSpecial(`(?!${ORDINARY})(?:${UNSEEN})`)

export function splitExactText(text: string, isProse = false): ExactPiece[] {
  const pieces: ExactPiece[] = []
  let end = 0
  for (const match of text.matchAll(isProse ? IN_PROSE : IN_CODE)) {
    if (match.index > end) pieces.push({ kind: 'plain', text: text.slice(end, match.index) })
    pieces.push({ kind: match.groups?.hidden ? 'hidden' : 'rightToLeft', text: match[0] })
    end = match.index + match[0].length
  }
  if (end < text.length) pieces.push({ kind: 'plain', text: text.slice(end) })
  return pieces
}

/** "U+202E", or "U+200B×40". */
function nameCharacters(text: string): string {
  const [character = '', ...others] = text
  const code = `U+${character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}`
  return others.length > 0 ? `${code}×${others.length + 1}` : code
}

const nameAlphabet = (code: string) => getAlphabetNames(document.documentElement.lang || 'en').of(code) ?? code

const getAlphabetNames = memoize((language: string) => new Intl.DisplayNames(language, { type: 'script' }))
