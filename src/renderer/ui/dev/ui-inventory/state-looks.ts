/*
 * Guesses a tone and a short description from a state's name. Both lists are read from the top and
 * the first pattern that fits wins, so their order matters.
 */
import type { Tone } from '../mark'

const TONES: readonly (readonly [RegExp, Tone])[] = [
  [/error|failed/, 'error'],
  [/success/, 'success'],
  [/loading|fetching|processing/, 'brand'],
  [/disabled/, 'gray'],
  [/selected|active|open/, 'warning'],
]

/**
 * Here progress precedes errors, the other way round than in the tones.
 */
const DESCRIPTIONS: readonly (readonly [RegExp, string])[] = [
  [/loading|fetching|processing/, 'Progress indicator active'],
  [/error|failed/, 'Error feedback visible'],
  [/disabled/, 'Interaction disabled'],
  [/selected|active/, 'Selected visual state'],
  [/expanded|open/, 'Expanded content visible'],
]

/** How a state probably looks, by its name. */
export const describeState = (name: string) => ({
  tone: findFirst(TONES, name) ?? 'strong',
  description: findFirst(DESCRIPTIONS, name) ?? 'Detected source state',
})

/**
 * The patterns are in lower case, so the name is lowered first: `isOpen` then fits `open`.
 */
const findFirst = <Value>(rules: readonly (readonly [RegExp, Value])[], name: string) =>
  rules.find(([pattern]) => pattern.test(name.toLowerCase()))?.[1]
