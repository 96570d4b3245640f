// How a command line is read. Nothing here reaches the machine: the words only choose among functions of the program.
import type { ToolCallContext } from '../tool-group'

/** What the caller got wrong, as opposed to what went wrong. */
export class ParlaneCliUsageError extends Error {
  override name = 'ParlaneCliUsageError'
}

export interface ParlaneCliInput {
  /** Words as they are; they win over `command`. */
  argv?: readonly string[]
  command?: string
}

export interface ParsedArguments {
  positionals: string[]
  flags: Map<string, string | true>
}

/** The tool call that a command came with. */
export interface CommandCall extends ToolCallContext {
  sessionId: string
}

/** What a command answers: its fields stand beside `ok`, `command` and `apiVersion`, so it has none of these names. */
export type CommandResult = Record<string, unknown>
/** By the command's words, as in the catalogue. */
export type DomainCommands = Record<
  string,
  (parsed: ParsedArguments, call?: CommandCall) => CommandResult | Promise<CommandResult>
>

export function parseParlaneCliInput({ argv, command = '' }: ParlaneCliInput) {
  const words = argv ? [...argv] : tokenizeVirtualCommand(command)
  if (/^parlane(?:_cli)?$/i.test(words[0] ?? '')) words.shift()
  return { argv: words, displayCommand: ['parlane', ...words].join(' ') }
}

/** Splits at blanks outside quotes. A backslash takes the next character as it is, except in single quotes. */
export function tokenizeVirtualCommand(text: string): string[] {
  const words: string[] = []
  let word = ''
  let quote = ''
  let isEscaped = false
  for (const character of text.trim()) {
    if (isEscaped) {
      word += character
      isEscaped = false
    } else if (character === '\\' && quote !== "'") isEscaped = true
    else if (character === quote) quote = ''
    else if (!quote && (character === '"' || character === "'")) quote = character
    else if (!quote && /\s/.test(character)) {
      if (word) words.push(word)
      word = ''
    } else word += character
  }
  if (quote) throw new ParlaneCliUsageError('Unterminated quoted argument.')
  if (isEscaped) word += '\\'
  return word ? [...words, word] : words
}

/** `--name=value`, `--name value` and `--name` are flags; every other word stands for itself. */
export function parseArguments(words: readonly string[]): ParsedArguments {
  const parsed: ParsedArguments = { positionals: [], flags: new Map() }
  for (let index = 0; index < words.length; index++) {
    const word = words[index] ?? ''
    const next = words[index + 1]
    const [, name, value] = /^--([^=]+)=(.*)$/s.exec(word) ?? []
    if (name !== undefined && value !== undefined) parsed.flags.set(name, value)
    else if (!word.startsWith('--')) parsed.positionals.push(word)
    else if (next === undefined || next.startsWith('--')) parsed.flags.set(word.slice(2), true)
    else {
      parsed.flags.set(word.slice(2), next)
      index++
    }
  }
  return parsed
}

/** The first word that stands for itself. */
export function requirePositional({ positionals: [first] }: ParsedArguments, problem: string): string {
  if (!first) throw new ParlaneCliUsageError(problem)
  return first
}

/** Nothing for a bare flag, which has no text. */
export function stringFlag({ flags }: ParsedArguments, name: string): string | undefined {
  const value = flags.get(name)
  return value === true ? undefined : value
}

/** True only for a bare flag: `--archived 2` has a value, and is none. */
export const booleanFlag = ({ flags }: ParsedArguments, name: string) => flags.get(name) === true

interface IntegerRange {
  defaultValue: number
  min: number
  max: number
}

export function integerFlag(
  { flags }: ParsedArguments,
  name: string,
  { defaultValue, min, max }: IntegerRange,
): number {
  const value = flags.get(name)
  if (value === undefined) return defaultValue
  if (value === true || !/^\d+$/.test(value)) throw new ParlaneCliUsageError(`--${name} must be an integer.`)
  const number = Number(value)
  if (number < min || number > max) throw new ParlaneCliUsageError(`--${name} must be between ${min} and ${max}.`)
  return number
}

/** Where a page of a list begins. */
export const readCursor = (parsed: ParsedArguments) =>
  integerFlag(parsed, 'cursor', { defaultValue: 0, min: 0, max: 10_000_000 })
export const readShortLimit = (parsed: ParsedArguments) =>
  integerFlag(parsed, 'limit', { defaultValue: 10, min: 1, max: 20 })
