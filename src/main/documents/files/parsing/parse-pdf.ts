import { readFile, stat } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { dirname, join } from 'node:path'
import {
  LOCAL_PARSER_FILE_TOO_LARGE_ERROR,
  LOCAL_PARSER_MAX_PDF_FILE_SIZE,
} from '../../../../shared/files/local-parser'
import { readPdfText } from '../../../../shared/files/pdf-text'
import { log } from './log'

/** The text of all pages, each below its marker; "" when no page has any. */
export async function parsePdf(path: string): Promise<string> {
  if ((await stat(path)).size > LOCAL_PARSER_MAX_PDF_FILE_SIZE) throw new Error(LOCAL_PARSER_FILE_TOO_LARGE_ERROR)
  const { getDocument } = await loadPdfLibrary()
  const document = getDocument({
    data: new Uint8Array(await readFile(path)),
    useSystemFonts: true,
    // Without these the texts of many Chinese, Japanese and Korean documents come out empty.
    cMapUrl: characterMaps(),
    cMapPacked: true,
  })
  return readPdfText(document, (page, error) => {
    log.warn(`parsePdf: failed to extract page ${page} of ${path}`, error)
  })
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
