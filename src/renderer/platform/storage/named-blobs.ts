// Finds the blobs that a text names. Whoever uses a blob has its key in some stored record, so records are searched as
// the texts that they are stored as: no kind of record has to be known here, and none can be forgotten.

/** Blobs with these keys belong to whoever names them; all others stay for good. */
const BEGINNINGS = /(?:picture|file|link|tool-result|generation-request):|parse(?:Url|File)-/g

export const belongsToWhoeverNamesIt = (key: string): boolean => key.search(BEGINNINGS) === 0

/** Tells most keys from whatever else begins as they do, such as addresses of files. */
const HEAD_LENGTH = 16
/** JSON text inside of JSON text puts this many characters at most in the place of one. */
const ESCAPED_LENGTH = 4

/** Gives a function that answers which of the keys a text names, wherever in it, and also in JSON text inside of it. */
export function createBlobFinder(keys: Iterable<string>): (text: string) => string[] {
  const keysByText = new Map<string, string[]>()
  for (const key of keys) {
    const text = withoutEscapes(JSON.stringify(key).slice(1, -1))
    keysByText.set(text, [...(keysByText.get(text) ?? []), key])
  }
  const texts = [...keysByText.keys()]
  const longest = texts.reduce((length, text) => Math.max(length, text.length), 0)
  const headLength = texts.reduce((length, text) => Math.min(length, text.length), HEAD_LENGTH)
  const lengthsByHead = new Map<string, Set<number>>()
  for (const text of texts) {
    const head = text.slice(0, headLength)
    lengthsByHead.set(head, (lengthsByHead.get(head) ?? new Set()).add(text.length))
  }

  return searched => {
    const found = new Set<string>()
    const read = (start: number, length: number) =>
      withoutEscapes(searched.slice(start, start + length * ESCAPED_LENGTH)).slice(0, length)
    for (const { index } of searched.matchAll(BEGINNINGS)) {
      const lengths = lengthsByHead.get(read(index, headLength))
      if (!lengths) continue
      const rest = read(index, longest)
      for (const length of lengths) {
        for (const key of keysByText.get(rest.slice(0, length)) ?? []) found.add(key)
      }
    }
    return [...found]
  }
}

const withoutEscapes = (text: string) => text.replaceAll('\\', '')
