// A program with its arguments as one line of text, as people copy it from the instructions of a server.

/** Any text splits into words: a quote that is never closed reaches to the end. */
export function parseCommandLine(text: string): string[] {
  return [...text.matchAll(WORD)].map(([word]) =>
    word.replaceAll(
      PIECE,
      (_, single?: string, double?: string, escaped?: string) =>
        single ?? double?.replaceAll(/\\([\\"])/g, '$1') ?? escaped ?? '',
    ),
  )
}

/** Written so that `parseCommandLine` gives back the same word. */
export function quoteCommandArg(word: string): string {
  return /^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`
}

const SINGLE = /'([^']*)'?/
const DOUBLE = /"((?:\\[\\"]|[^"])*)"?/
/** Before any other letter a backslash is one of a Windows path. */
const ESCAPED = /\\([\s\\'"])/
const PIECE = new RegExp([SINGLE, DOUBLE, ESCAPED].map(({ source }) => source).join('|'), 'g')
const WORD = new RegExp(`(?:${PIECE.source}|\\S)+`, 'g')
