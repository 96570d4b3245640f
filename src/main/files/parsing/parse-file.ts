import { readFile, stat } from 'node:fs/promises'
import { decodeText } from './decode-text'
import { log } from './log'
import { parseEpub } from './parse-epub'
import { officeEndings, parseOffice } from './parse-office'
import { parsePdf } from './parse-pdf'

/** The text of a file. What is no document of a known kind is read as text. */
export async function parseFile(path: string): Promise<string> {
  const name = path.toLowerCase()
  const office = officeEndings.find(ending => name.endsWith(ending))
  try {
    if (!(await stat(path)).isFile()) throw new Error('There is no file') // a pipe would never end
    if (name.endsWith('.pdf')) return await parsePdf(path)
    if (office) return await parseOffice(path, office)
    if (name.endsWith('.epub')) return await parseEpub(path)
    const { text, encoding } = decodeText(await readFile(path))
    log.debug(`Detected encoding for ${path}: ${encoding}`)
    return text
  } catch (error) {
    log.error(`Failed to parse ${path}:`, error)
    throw error
  }
}
