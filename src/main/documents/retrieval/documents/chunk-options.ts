// What each way of cutting a text can be told.
import { z } from 'zod'

/**
 * Goes by shape and not by instanceof, so a Set from another realm passes as well. A Map is
 * refused because it has no add. The entries are not looked at.
 */
const isSet = (value: unknown): value is Set<string> =>
  typeof value === 'object' &&
  value !== null &&
  'size' in value &&
  typeof value.size === 'number' &&
  ['add', 'has', 'delete', 'clear'].every(name => typeof (value as Record<string, unknown>)[name] === 'function')

/**
 * Zero is refused, so a splitter never gets a limit that no text could meet.
 */
const size = z.number().positive()
const tokens = z.custom<Set<string> | 'all'>(
  value => value === 'all' || isSet(value),
  "Must be a Set object or the literal 'all'",
)
/**
 * Each entry has exactly two strings; a shorter or longer one is refused.
 */
const namedMarks = z.array(z.tuple([z.string(), z.string()]))

/**
 * Spread into every schema below. A strategy that needs a stricter field repeats it after the
 * spread.
 */
const sizeOptions = {
  /** An older name of `maxSize`. */
  size: size.optional(),
  maxSize: size.optional(),
  /** How much of a chunk's end the next one begins with. */
  overlap: z.number().min(0).optional(),
  /** Measures a text; otherwise its length counts. */
  lengthFunction: z.custom<(text: string) => number>(value => typeof value === 'function').optional(),
  keepSeparator: z.union([z.boolean(), z.enum(['start', 'end'])]).optional(),
  /** Notes in each chunk where it begins. */
  addStartIndex: z.boolean().optional(),
  stripWhitespace: z.boolean().optional(),
}
/**
 * Shared by the two strategies that take token settings, token and semantic-markdown.
 */
const encoding = {
  encodingName: z.string().optional(),
  modelName: z.string().optional(),
  allowedSpecial: tokens.optional(),
  disallowedSpecial: tokens.optional(),
}

/**
 * The keys are the strategies, and the types below are derived from them. Strict objects refuse
 * unknown keys, which is how a misplaced option comes to light. In sentence, maxSize stands after
 * the spread and so becomes required; put before it, it would be optional again.
 */
export const validationSchemas = {
  character: z.strictObject({
    ...sizeOptions,
    separator: z.string().optional(),
    isSeparatorRegex: z.boolean().optional(),
  }),
  recursive: z.strictObject({
    ...sizeOptions,
    separators: z.array(z.string()).optional(),
    isSeparatorRegex: z.boolean().optional(),
    language: z.string().optional(),
  }),
  sentence: z.strictObject({
    ...sizeOptions,
    maxSize: size,
    minSize: size.optional(),
    targetSize: size.optional(),
    sentenceEnders: z.array(z.string()).optional(),
    fallbackToWords: z.boolean().optional(),
    fallbackToCharacters: z.boolean().optional(),
  }),
  token: z.strictObject({ ...sizeOptions, ...encoding }),
  json: z.strictObject({
    ...sizeOptions,
    minSize: size.optional(),
    ensureAscii: z.boolean().optional(),
    convertLists: z.boolean().optional(),
  }),
  html: z.strictObject({
    ...sizeOptions,
    headers: namedMarks.optional(),
    sections: namedMarks.optional(),
    returnEachLine: z.boolean().optional(),
  }),
  markdown: z.strictObject({
    ...sizeOptions,
    headers: namedMarks.optional(),
    returnEachLine: z.boolean().optional(),
    stripHeaders: z.boolean().optional(),
  }),
  'semantic-markdown': z.strictObject({ ...sizeOptions, ...encoding, joinThreshold: size.optional() }),
  latex: z.strictObject(sizeOptions),
}

export type ChunkStrategy = keyof typeof validationSchemas
/**
 * The input side of a schema: what callers may write, before any parsing.
 */
export type OptionsOf<Strategy extends ChunkStrategy> = z.input<(typeof validationSchemas)[Strategy]>
/**
 * The latex strategy adds nothing to the shared options, so its type serves as the plain one.
 */
export type SizeOptions = OptionsOf<'latex'>
export type CharacterOptions = OptionsOf<'character'>
export type RecursiveOptions = OptionsOf<'recursive'>
