import { sizeOf, writeJson } from '../../../platform/backup/write-json'
import { storage } from '../../../platform/storage'
import { getShownValue } from './shown-value'

/** What the list shows of a stored value, which itself may be as long as a year of chats. */
export interface StoredEntry {
  key: string
  /** Nothing below is known before the value has been read. */
  type?: string
  preview?: string
  /** In bytes. */
  size?: number
}

const REPORT_EVERY = 100

/**
 * Reads one value after the other, so that the page never holds two of them, and tells now and then how far it has come.
 * One that can't be read says so in its own row.
 */
export async function readEntries(
  earlier: readonly StoredEntry[],
  onProgress: (entries: StoredEntry[]) => void,
  signal: AbortSignal,
): Promise<void> {
  const known = new Map(earlier.map(entry => [entry.key, entry]))
  const keys = [...new Set(await storage.getAllKeys())].sort((a, b) => a.localeCompare(b))
  const entries = keys.map(key => known.get(key) ?? { key })
  const report = () => signal.aborted || onProgress([...entries])
  report()
  let reported = performance.now()
  for (const [index, key] of keys.entries()) {
    if (signal.aborted) return
    entries[index] = await describe(key)
    if (performance.now() - reported < REPORT_EVERY) continue
    report()
    reported = performance.now()
  }
  report()
}

export async function readShownText(key: string): Promise<string> {
  return safeStringify(await readShownValue(key))
}

/** Null is never stored. */
async function readShownValue(key: string): Promise<unknown> {
  const value = await storage.getItem<unknown>(key, null)
  if (value === null)
    throw new Error('The page can not read it: it is damaged, or the main process keeps it for itself.')
  return getShownValue(key, value)
}

async function describe(key: string): Promise<StoredEntry> {
  try {
    const value = await readShownValue(key)
    const json = await writeJson(value)
    const beginning = new TextDecoder().decode(json[0]?.subarray(0, 4 * LONGEST_PREVIEW))
    return { key, type: detectType(value), preview: buildPreview(beginning), size: sizeOf(json) }
  } catch (error) {
    return { key, type: 'unreadable', preview: error instanceof Error ? error.message : String(error) }
  }
}

function safeStringify(value: unknown): string {
  try {
    return JSON.stringify(value, null, 2) ?? String(value)
  } catch (error) {
    return `This value has no JSON text: ${error}`
  }
}

const detectType = (value: unknown) => (Array.isArray(value) ? 'array' : typeof value)

const LONGEST_PREVIEW = 160

function buildPreview(text: string): string {
  const line = text.replace(/\s+/g, ' ')
  return line.length > LONGEST_PREVIEW ? `${line.slice(0, LONGEST_PREVIEW)}…` : line
}
