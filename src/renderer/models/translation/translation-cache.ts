import { z } from 'zod'

const WEEK = 7 * 24 * 60 * 60 * 1000
const MOST_ENTRIES = 500
const STORED_AS = 'translation-cache'

const EntriesSchema = z.array(
  z.object({ originalText: z.string(), translatedText: z.string(), targetLang: z.string(), timestamp: z.number() }),
)
type Entry = z.infer<typeof EntriesSchema>[number]

/** Translations of the last week, the newest 500 of them, also after a restart. */
export class TranslationCache {
  /** The oldest first. */
  private entries = new Map<string, Entry>()

  constructor() {
    try {
      const stored = EntriesSchema.parse(JSON.parse(localStorage.getItem(STORED_AS) ?? '[]'))
      for (const entry of stored.filter(isFresh)) this.put(entry)
    } catch {
      // Whatever cannot be read is translated again.
    }
  }

  get(text: string, targetLang: string): string | undefined {
    const entry = this.entries.get(getKey(text, targetLang))
    return entry && isFresh(entry) ? entry.translatedText : undefined
  }

  /** All of a batch, since each call writes the whole list. */
  add(translations: ReadonlyMap<string, string>, targetLang: string): void {
    if (translations.size === 0) return
    const timestamp = Date.now()
    for (const [originalText, translatedText] of translations) {
      this.put({ originalText, translatedText, targetLang, timestamp })
    }
    const newest = [...this.entries].filter(([, entry]) => isFresh(entry)).slice(-MOST_ENTRIES)
    this.entries = new Map(newest)
    try {
      localStorage.setItem(STORED_AS, JSON.stringify([...this.entries.values()]))
    } catch {
      // No room: they are remembered until the program ends.
    }
  }

  private put(entry: Entry) {
    const key = getKey(entry.originalText, entry.targetLang)
    this.entries.delete(key)
    this.entries.set(key, entry)
  }
}

const getKey = (text: string, targetLang: string) => `${targetLang}:${text}`
const isFresh = ({ timestamp }: Entry) => Date.now() - timestamp < WEEK
