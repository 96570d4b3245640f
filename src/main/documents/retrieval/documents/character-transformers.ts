/*
 * Cuts texts by size, measured with the inherited lengthFunction against maxSize. One transformer
 * knows a single separator and slides a window over pieces that are too long. The other walks a
 * list of separators from coarse to fine, calls itself on what is still too long and merges short
 * neighbours again. The Markdown and LaTeX variants are that second one with fixed patterns from
 * the table further down.
 */
import type { CharacterOptions, RecursiveOptions, SizeOptions } from './chunk-options'
import { escapePattern, splitTextWithRegex, TextTransformer } from './text-transformer'

/** Cuts at one separator, and what is still too long wherever it must. */
export class CharacterTransformer extends TextTransformer {
  private readonly pattern: string

  constructor({ separator = '\n\n', isSeparatorRegex = false, ...options }: CharacterOptions = {}) {
    super(options)
    this.pattern = isSeparatorRegex ? separator : escapePattern(separator)
  }

  /**
   * A piece that fits becomes a chunk of its own; neighbours are not merged, however short they
   * are.
   */
  splitText(text: string): string[] {
    return splitTextWithRegex(text, this.pattern, this.keepSeparator).flatMap(piece =>
      this.lengthFunction(piece) <= this.maxSize ? [piece] : this.slide(piece),
    )
  }

  /**
   * Grows a window until one more unit would not fit, then steps on by its length less the
   * overlap. With maxSize 4, overlap 1 and plain lengths, 'abcdefghij' gives 'abcd', 'defg' and
   * 'ghij'.
   */
  private slide(text: string): string[] {
    const chunks: string[] = []
    let start = 0
    for (;;) {
      let end = start + 1
      while (end < text.length && this.lengthFunction(text.slice(start, end + 1)) <= this.maxSize) end++
      // A character of two units is never split: the window gives up its first half, or, if that
      // is all it holds, takes the second half too and may exceed maxSize.
      if (isWithinCharacter(text, end)) end += end - 1 > start ? -1 : 1
      const chunk = text.slice(start, end)
      chunks.push(chunk)
      if (end >= text.length) return chunks
      // At least one step forward, or an overlap as long as the chunk would loop forever.
      start += Math.max(1, this.lengthFunction(chunk) - this.overlap)
      if (isWithinCharacter(text, start)) start++
    }
  }
}

/** Cuts at paragraphs, what is still too long at its lines, then at its words, and at last between its characters. */
export class RecursiveCharacterTransformer extends TextTransformer {
  private readonly separators: readonly string[]
  private readonly isSeparatorRegex: boolean

  constructor({ separators = ['\n\n', '\n', ' ', ''], isSeparatorRegex = false, ...options }: RecursiveOptions = {}) {
    super(options)
    // An empty list would leave splitAt without a separator, so it falls back to cutting between
    // characters.
    this.separators = separators.length ? separators : ['']
    this.isSeparatorRegex = isSeparatorRegex
  }

  /**
   * The language's patterns come after the caller's options and therefore replace separators and
   * isSeparatorRegex.
   */
  static fromLanguage(language: string, options: RecursiveOptions = {}): RecursiveCharacterTransformer {
    const separators = RecursiveCharacterTransformer.getSeparatorsForLanguage(language)
    return new RecursiveCharacterTransformer({ ...options, separators, isSeparatorRegex: true })
  }

  static getSeparatorsForLanguage(language: string): string[] {
    const separators = Object.hasOwn(SEPARATORS, language) ? SEPARATORS[language as keyof typeof SEPARATORS] : undefined
    // The general separators follow those of the language, so text without any of its marks can
    // still be cut.
    if (separators) return [...separators, '\n\n', '\n', ' ', '']
    throw new Error(`Language ${language} is not supported! Please choose from ${LANGUAGES.join(',')}`)
  }

  splitText(text: string): string[] {
    return this.splitAt(text, this.separators)
  }

  /**
   * Uses the first separator that occurs in the text and hands pieces of maxSize or more to those
   * after it. With the separators ['\n'] and a long text without line breaks nothing finer is
   * left, so the text stays one chunk that is too long.
   */
  private splitAt(text: string, separators: readonly string[]): string[] {
    const found = separators.findIndex(separator =>
      this.isSeparatorRegex ? new RegExp(separator).test(text) : text.includes(separator),
    )
    const place = found < 0 ? separators.length - 1 : found
    const separator = separators[place] ?? ''
    const finer = separators.slice(place + 1)
    // Kept separators are still part of the pieces, and joining with them again would double them.
    const joint = this.keepSeparator ? '' : this.toText(separator)
    const chunks: string[] = []
    let short: string[] = []
    const mergeShort = () => {
      for (const chunk of this.mergeSplits(short, joint)) chunks.push(chunk)
      short = []
    }
    const pattern = this.isSeparatorRegex ? separator : escapePattern(separator)
    for (const piece of splitTextWithRegex(text, pattern, this.keepSeparator)) {
      if (this.lengthFunction(piece) < this.maxSize) {
        short.push(piece)
        continue
      }
      // The short pieces gathered so far stand before this one, so they are merged first to keep
      // the order of the text.
      mergeShort()
      if (!finer.length) chunks.push(piece)
      else for (const chunk of this.splitAt(piece, finer)) chunks.push(chunk)
    }
    mergeShort()
    return chunks
  }

  /** What stands again between two pieces. Nobody knows what a pattern has matched there, but it began a new line. */
  private toText(separator: string): string {
    return this.isSeparatorRegex && separator !== escapePattern(separator) ? '\n' : separator
  }
}

/**
 * Its separators are set after the options, so callers can change sizes but not where it cuts.
 */
export class MarkdownTransformer extends RecursiveCharacterTransformer {
  constructor(options: SizeOptions = {}) {
    super({ ...options, separators: MarkdownTransformer.getSeparatorsForLanguage('markdown'), isSeparatorRegex: true })
  }
}

export class LatexTransformer extends RecursiveCharacterTransformer {
  constructor(options: SizeOptions = {}) {
    super({ ...options, separators: LatexTransformer.getSeparatorsForLanguage('latex'), isSeparatorRegex: true })
  }
}

/**
 * Looks at the two units around the place: for 'a' followed by an emoji of two units, place 2 is
 * within a character and place 1 is not.
 */
const isWithinCharacter = (text: string, place: number) =>
  /^[\uD800-\uDBFF][\uDC00-\uDFFF]/.test(text.slice(place - 1, place + 1))

/**
 * The line break is part of the pattern, so a keyword counts only at the very start of a line.
 */
const lines = (...words: string[]) => words.map(word => `\n${word} `)
const C = lines('class', 'void', 'int', 'float', 'double', 'if', 'for', 'while', 'switch', 'case')
/**
 * These are patterns and need isSeparatorRegex. Order matters, because splitAt takes the first
 * that matches: a LaTeX chapter is tried before a section.
 */
const SEPARATORS = {
  markdown: ['\n#{1,6} ', '```\n', '\n\\*\\*\\*+\n', '\n---+\n', '\n___+\n'],
  cpp: C,
  c: C,
  ts: lines(
    ...['enum', 'interface', 'namespace', 'type', 'class', 'function', 'const', 'let', 'var'],
    ...['if', 'for', 'while', 'switch', 'case', 'default'],
  ),
  latex: [
    ...['part', 'chapter', 'section', 'subsection', 'subsubsection'].map(name => `\\\\${name}\\*?\\{`),
    ...['\\\\begin\\{.*?\\}', '\\\\end\\{.*?\\}', '\\\\[a-zA-Z]+\\{.*?\\}'],
  ],
}

/** Those that people may name. Not all of them have separators. */
const LANGUAGES = [
  ...['cpp', 'go', 'java', 'kotlin', 'js', 'ts', 'php', 'proto', 'python', 'rst', 'ruby', 'rust', 'scala', 'swift'],
  ...['markdown', 'latex', 'html', 'sol', 'csharp', 'cobol', 'c', 'lua', 'perl', 'haskell', 'elixir', 'powershell'],
]
