// An error's message may quote anything: a chat, the name of a file, a key that a service refuses. What leaves the
// machine are the words that stand in the program's own code where the error passed through, and those of the engine.
import { readFile } from 'node:fs/promises'
import { constants } from 'node:os'
import type { StackFrame } from '@sentry/core'
import { findFile } from './own-places'

/** In characters, to both sides of each place. */
const SURROUNDINGS = 500
const PLACES = 5

/** What Chromium, Node and React say in their messages, beside names from the code. */
const ENGINE_WORDS = `
  a after an and any are argument arguments array as assignment at bad be before BigInt call callback called can cannot
  Cannot circular class column could connect constant constructor converting define deleted destructure dev directory
  does dynamically end error errors Error exceeded execute expected failed Failed fetch file find for found from function
  Function has have https import imported in index initialization initialized input instance Invalid invalid is it
  iterable JSON length line Maximum method Minified missing module must no not null number object of on only open
  operation or out parameter permission position private properties property provided range React read reading redacted
  rename required resolve returned scandir set setting size stack stat string structure such Symbol syntax the this to
  token type undefined Unexpected unexpected unlink unterminated Unterminated valid value variable visit was while with
  without write
`

const ALWAYS_KEPT = [...ENGINE_WORDS.split(/\s+/), ...Object.keys(constants.errno)]

/**
 * The message with "…" for all that the program didn't say itself. Short numbers stay, as they are codes and counts;
 * several in a row are the address of a machine, a telephone or a date.
 */
export async function keepOwnWords(message: string, frames: readonly StackFrame[]): Promise<string> {
  const code = await Promise.all(frames.slice(-PLACES).map(readSurroundings))
  const own = new Set([...ALWAYS_KEPT, ...(code.join(' ').match(WORD) ?? [])])
  return message
    .replace(/\d+(?:[^\p{L}\d]+\d+)+/gu, '…')
    .replace(WORD, word => (own.has(word) || /^\d{1,3}$/.test(word) ? word : '…'))
    .replace(/…(?:[^\p{L}\p{N}…]*…)+/gu, '…')
}

const WORD = /[\p{L}\p{M}\p{N}_$]+/gu

async function readSurroundings({ filename, lineno = 0, colno = 0 }: StackFrame): Promise<string> {
  if (!filename || !lineno) return ''
  const code = await readFile(findFile(filename), 'utf8').catch(() => '') // as for the engine's own places
  let line = 0
  for (let number = 1; number < lineno; number++) line = code.indexOf('\n', line) + 1
  const place = line + colno
  return code.slice(Math.max(0, place - SURROUNDINGS), place + SURROUNDINGS)
}
