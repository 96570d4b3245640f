/*
 * Splits a JSON value into objects whose JSON text is meant to stay within a size limit. Objects
 * and lists are walked recursively, each carrying the path of names that leads to it, and small
 * members are gathered in a group until the next one no longer fits. A finished group is wrapped
 * in its path again, so a chunk can be read without the others. Sizes are measured on the wrapped
 * form, and strings are converted only after the splitting is done.
 */
import { getLogger } from '../../../logging/logger'
import type { OptionsOf } from './chunk-options'
import { Document } from './document'

type Members = Record<string, unknown>
type Path = readonly string[]

/**
 * Bounds the recursion; below it the remainder becomes one chunk, whatever its size.
 */
const MAX_DEPTH = 100
const log = getLogger('retrieval')

/** Cuts JSON into smaller objects, each value under the names that lead to it. */
export class RecursiveJsonTransformer {
  private readonly maxSize: number
  private readonly minSize: number

  private readonly ensureAscii: boolean
  private readonly convertLists: boolean

  constructor({ maxSize = 2000, minSize, ensureAscii = true, convertLists = false }: OptionsOf<'json'> = {}) {
    this.maxSize = maxSize
    // With maxSize 2000 this is 1800; with 150 the difference would be negative, so 50 is used.
    this.minSize = minSize ?? Math.max(maxSize - 200, 50)
    this.ensureAscii = ensureAscii
    this.convertLists = convertLists
  }

  transformDocuments(documents: readonly Document[]): Document[] {
    // Text that is not JSON makes JSON.parse throw, which ends the whole call. Each chunk gets its
    // own copy of the metadata.
    return documents.flatMap(({ text, metadata }) =>
      this.splitText(JSON.parse(text)).map(chunk => new Document({ text: chunk, metadata: { ...metadata } })),
    )
  }

  /**
   * Takes a parsed value, not JSON text. Only values are converted, names stay as they are.
   */
  splitText(value: unknown): string[] {
    const convert = this.ensureAscii ? escapeCharacters : readEscapes
    return this.splitJson(value).map(chunk => JSON.stringify(mapTexts(chunk, convert)))
  }

  /**
   * A value that is neither object nor list gives no chunks. Simple members are gathered in plain,
   * and its last group comes after the chunks of nested members, so the order can differ from the
   * source.
   */
  splitJson(value: unknown): Members[] {
    const root = this.convertLists ? toObjects(value) : value
    if (!isObject(root)) return []
    const chunks: Members[] = []
    let plain: Members = {}
    for (const [key, member] of Object.entries(root)) {
      if (Array.isArray(member)) chunks.push(...this.splitList(member, key, [], 0))
      else if (isObject(member)) chunks.push(...this.splitObject(member, [key], 0))
      else if (this.fits({ [key]: member })) {
        if (this.fits({ ...plain, [key]: member })) plain[key] = member
        else {
          chunks.push(plain)
          plain = { [key]: member }
        }
      } else if (typeof member === 'string') {
        // The 20 characters leave room for name, quotes and braces. With maxSize 100 a piece has
        // up to 80, and {"note":""} adds 11, which makes 91.
        const pieces = cutText(member, Math.floor(this.maxSize - 20)).map(piece => ({ [key]: piece }))
        chunks.push(...pieces.filter(piece => this.fits(piece)))
      }
    }
    // Drops the empty group that remains when there were no simple members.
    return [...chunks, plain].filter(chunk => Object.keys(chunk).length)
  }

  /**
   * Returns the object whole if it fits, even below minSize. Otherwise its members are grouped,
   * and nested objects that do not fit in the group are split one level deeper.
   */
  private splitObject(object: object, path: Path, depth: number): Members[] {
    if (depth > MAX_DEPTH) {
      log.warn(`Maximum depth of ${MAX_DEPTH} exceeded, flattening remaining structure`)
      return [placeAt(object, path)]
    }
    if (this.fits(placeAt(object, path))) return [placeAt(object, path)]
    const chunks: Members[] = []
    let group: Members = {}
    // A group below minSize stays open unless forced, so it can go on collecting behind a nested
    // member. A new object is started after each push, because the old one now belongs to its
    // chunk.
    const flush = (isForced = false) => {
      const isLongEnough = isForced || jsonSize(placeAt(group, path)) >= this.minSize
      if (!Object.keys(group).length || !isLongEnough) return
      chunks.push(placeAt(group, path))
      group = {}
    }
    for (const [key, member] of Object.entries(object)) {
      if (member === undefined) continue
      // Comes before the check for size: a list never joins the group, even where there would be
      // room.
      if (Array.isArray(member)) {
        flush()
        chunks.push(...this.splitList(member, key, path, depth))
      } else if (this.fits(placeAt({ ...group, [key]: member }, path))) {
        group[key] = member
      } else if (isObject(member)) {
        flush()
        chunks.push(...this.splitObject(member, [...path, key], depth + 1))
      } else {
        // A simple value cannot be divided, so it starts the next group, however long it is.
        flush(true)
        group = { [key]: member }
      }
    }
    flush(true)
    return chunks
  }

  private splitList(list: readonly unknown[], key: string, parent: Path, depth: number): Members[] {
    // A list at the top has no parent; "root" marks that, and placeAt() takes it off again.
    const path = parent.length ? [...parent, key] : ['root', key]
    if (this.fits(placeAt(list, path))) return [placeAt(list, path)]
    const chunks: Members[] = []
    let group: unknown[] = []
    const flush = (isForced = false) => {
      if (!group.length || (!isForced && jsonSize(placeAt(group, path)) < this.minSize)) return
      chunks.push(placeAt(group, path))
      group = []
    }
    for (const element of list) {
      if (this.fits(placeAt([...group, element], path))) {
        group.push(element)
      } else if (isObject(element) && !this.fits(placeAt([element], path))) {
        flush()
        // The element is named after the number of chunks made from this list so far, not after
        // its place in the list.
        chunks.push(...this.splitObject(element, [...path, String(chunks.length)], depth + 1))
      } else {
        flush(true)
        group = [element]
      }
    }
    flush(true)
    return chunks
  }

  private fits(value: unknown): boolean {
    return jsonSize(value) <= this.maxSize
  }
}

/** As long as its shortest text. */
function jsonSize(value: unknown): number {
  const seen = new Set<unknown>()
  const text = JSON.stringify(value, (_, member) => {
    if (!isObject(member)) return member
    // An object met a second time counts as this short text, whether it contains itself or is
    // merely shared. Without that, stringify would throw on a cycle.
    if (seen.has(member)) return '[Circular]'
    seen.add(member)
    return member
  })
  // JSON.stringify gives undefined for undefined itself, which counts as 0.
  return text?.length ?? 0
}

/** The outermost level is left out where it is only called "root". */
function placeAt(value: unknown, path: Path): Members {
  const [first, ...names] = path
  // Wraps from the innermost name outwards: 5 under ["a", "b"] becomes {"a":{"b":5}}, and under
  // ["root", "a"] it becomes {"a":5}.
  const inner = names.reduceRight<unknown>((inside, name) => ({ [name]: inside }), value)
  return first === 'root' ? (inner as Members) : { [String(first)]: inner }
}

/**
 * The limit must be at least 1, as each turn has to take something off the front. A cut falls
 * behind the last space within the limit, so joined pieces give the text again: "ab cd ef" with
 * limit 5 gives "ab " and "cd ef".
 */
function cutText(text: string, limit: number): string[] {
  const pieces: string[] = []
  let rest = text
  while (rest.length > limit) {
    const space = rest.lastIndexOf(' ', limit - 1)
    const end = space > 0 ? space + 1 : limit
    pieces.push(rest.slice(0, end))
    rest = rest.slice(end)
  }
  return [...pieces, rest]
}

/**
 * Turns lists into objects named by index at every level: [7, 8] becomes {"0":7,"1":8}.
 */
function toObjects(value: unknown): unknown {
  if (!isObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, toObjects(member)]))
}

function mapTexts(value: unknown, convert: (text: string) => string): unknown {
  if (typeof value === 'string') return convert(value)
  if (Array.isArray(value)) return value.map(member => mapTexts(member, convert))
  if (!isObject(value)) return value
  return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, mapTexts(member, convert)]))
}

const escapeCharacters = (text: string) =>
  text.replace(/[\u0080-\uffff]/g, unit => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`)
const readEscapes = (text: string) =>
  text.replace(/\\u([\da-f]{4})/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)))
/**
 * True for lists as well, so callers that treat them differently test for a list first.
 */
const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null
