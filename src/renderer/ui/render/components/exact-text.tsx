import type { ReactNode } from 'react'

/**
 * What a model wants to run or change, shown so that it can't be taken for something else. Characters that can't be
 * seen, or that turn others around, stand there as their codes. Words that run from right to left keep their place.
 */
export function ExactText({ text }: { text: string }): ReactNode {
  return splitExactText(text).map(({ kind, text }, index) => {
    if (kind === 'plain') return text
    // biome-ignore-start lint/suspicious/noArrayIndexKey: a piece is known by its place
    if (kind === 'rightToLeft') return <bdi key={index}>{text}</bdi>
    return (
      <span key={index} className="rounded-sm bg-wash-warning px-0.5 text-tint-warning">
        {nameCharacters(text)}
      </span>
    )
    // biome-ignore-end lint/suspicious/noArrayIndexKey: see above
  })
}

export interface ExactPiece {
  /** Hidden pieces hold one character, once or several times. */
  kind: 'plain' | 'rightToLeft' | 'hidden'
  text: string
}

/** Line breaks, tabs and plain blanks are seen for what they are. */
const HIDDEN = /[^\P{C}\n\t]|[^\P{Z} ]|[\p{Default_Ignorable_Code_Point}\u2800]/u.source
const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u.source
const SPECIAL = new RegExp(`(?<hidden>${HIDDEN})\\k<hidden>*|(?:(?!${HIDDEN})${RIGHT_TO_LEFT})+`, 'gu')

export function splitExactText(text: string): ExactPiece[] {
  const pieces: ExactPiece[] = []
  let end = 0
  for (const match of text.matchAll(SPECIAL)) {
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
