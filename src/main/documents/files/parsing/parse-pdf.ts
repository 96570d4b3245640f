import { readFile, stat } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import type { TextItem } from 'pdfjs-dist/types/src/display/api'
import {
  LOCAL_PARSER_FILE_TOO_LARGE_ERROR,
  LOCAL_PARSER_MAX_PDF_FILE_SIZE,
  LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR,
} from '../../../../shared/files/local-parser'
import { log } from './log'
import { formatPdfPageMarker } from './page-markers'

/** The text of all pages, each below its marker; "" when no page has any. */
export async function parsePdf(path: string): Promise<string> {
  if ((await stat(path)).size > LOCAL_PARSER_MAX_PDF_FILE_SIZE) throw new Error(LOCAL_PARSER_FILE_TOO_LARGE_ERROR)
  const { getDocument } = await loadPdfLibrary()
  const loading = getDocument({
    data: new Uint8Array(await readFile(path)),
    useSystemFonts: true,
    // Without these the texts of many Chinese, Japanese and Korean documents come out empty.
    cMapUrl: characterMaps(),
    cMapPacked: true,
  })
  try {
    const document = await loading.promise
    const pages: string[] = []
    for (let number = 1; number <= document.numPages; number++) {
      try {
        const page = await document.getPage(number)
        const { items } = await page.getTextContent()
        pages.push(joinTextItems(items.filter(item => 'str' in item)))
        page.cleanup()
      } catch (error) {
        log.warn(`parsePdf: failed to extract page ${number} of ${path}`, error)
        pages.push('')
      }
    }
    if (pages.every(text => !text)) return ''
    log.info(`Parsed PDF ${path}: ${pages.length} pages`)
    return pages.map((text, index) => `${formatPdfPageMarker(index + 1)}\n\n${text}`).join('\n\n')
  } catch (error) {
    const isLocked = error instanceof Error && error.name === 'PasswordException'
    throw isLocked ? new Error(LOCAL_PARSER_PDF_PASSWORD_PROTECTED_ERROR) : error
  } finally {
    await loading.destroy()
  }
}

/** Node keeps both modules, so only the first call takes time. */
async function loadPdfLibrary() {
  const [library] = await Promise.all([
    import('pdfjs-dist/legacy/build/pdf.mjs'),
    import('pdfjs-dist/legacy/build/pdf.worker.mjs' as string), // the library would load it with the first document
  ])
  return library
}

/** The slash at the end belongs to the address. */
function characterMaps(): string {
  return `${join(dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json')), 'cmaps')}/`
}

/** An item that stands lower than the one before by more than half its height begins a new line. */
function joinTextItems(items: readonly Pick<TextItem, 'str' | 'transform' | 'height' | 'hasEOL'>[]): string {
  let text = ''
  let isInLine = false
  let previous: number | undefined
  for (const { str, transform, height, hasEOL } of items) {
    if (str) {
      const position: number = transform[5]
      const threshold = (height || Math.abs(transform[3] ?? 0)) / 2
      if (isInLine && previous !== undefined && Math.abs(position - previous) > threshold) text += '\n'
      text += str
      previous = position
      isInLine = !str.endsWith('\n')
    }
    if (hasEOL && isInLine) {
      text += '\n'
      isInLine = false
    }
  }
  return text.trim()
}
