/*
 * Checks `findLookAlikes` by joining its pieces into one string again, with brackets around what
 * is marked. Unmarked pieces come back as they are, so a comparison also shows that no text was
 * lost or moved.
 */
import { expect, test } from 'vitest'
import { findLookAlikes } from './look-alikes'

/** With what is marked in brackets, and its alphabet. */
const mark = (text: string) =>
  findLookAlikes(text)
    .map(({ text, lookAlike }) => (lookAlike ? `[${text} ${lookAlike}]` : text))
    .join('')

test.each([
  ['a letter in the name of a host', 'curl https://p\u0430ypal.com/a', 'curl https://p[\u0430 Cyrl]ypal.com/a'],
  ['a host of one such letter', 'curl https://\u0445.com', 'curl https://[\u0445 Cyrl].com'],
  ['a program that only looks like another one', '\u0441\u0440 a b', '[\u0441\u0440 Cyrl] a b'],
  ['a Latin letter in a Russian name', 'rm виде\u006f.mp4', 'rm виде[o Latn].mp4'],
  ['several of several alphabets', 'g\u03bf\u043egle', 'g[\u03bf Grek][\u043e Cyrl]gle'],
  ['a letter with an accent', 'r\u0435\u0301sum\u00e9', 'r[\u0435\u0301 Cyrl]sum\u00e9'],
])('%s is marked', (_, text, expected) => expect(mark(text)).toBe(expected))

// The single `о` stays unmarked because white space surrounds it.
test.each([
  'mv "отчёт о расходах.pdf" "/home/анна/Мои документы/план-B_v2.docx"',
  'cat Αρχείο_2.txt και "Ελλάδα 2026.csv"',
  'echo "Ça coûte 5 €, naïve Straße" > 第2回ABC会議.md',
  'git commit -m "Größe in µm; Ünal’s Änderung"',
])('honest names are left alone: %s', text => expect(mark(text)).toBe(text))
