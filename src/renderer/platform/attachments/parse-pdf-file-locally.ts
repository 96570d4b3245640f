import { getDocument, PDFWorker } from 'pdfjs-dist/legacy/build/pdf.mjs'
import Worker from 'pdfjs-dist/legacy/build/pdf.worker.mjs?worker'
import { LOCAL_PARSER_FILE_TOO_LARGE_ERROR, LOCAL_PARSER_MAX_PDF_FILE_SIZE } from '../../../shared/files/local-parser'
import { readPdfText } from '../../../shared/files/pdf-text'

/** Without these the texts of many Chinese, Japanese and Korean documents come out empty. Path → address. */
const characterMaps = import.meta.glob<string>('../../../../node_modules/pdfjs-dist/cmaps/*.bcmap', {
  query: '?url',
  import: 'default',
  eager: true,
})

/** Reads a document in the page, in the same form as the main process does. */
export async function parsePdfFileLocally(file: File): Promise<string> {
  if (file.size > LOCAL_PARSER_MAX_PDF_FILE_SIZE) throw new Error(LOCAL_PARSER_FILE_TOO_LARGE_ERROR)
  const port = new Worker()
  const worker = PDFWorker.create({ port })
  try {
    return await readPdfText(
      getDocument({
        data: new Uint8Array(await file.arrayBuffer()),
        worker,
        useSystemFonts: true,
        useWorkerFetch: false,
        BinaryDataFactory: CharacterMaps,
      }),
    )
  } finally {
    worker.destroy()
    port.terminate()
  }
}

class CharacterMaps {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const address = characterMaps[`../../../../node_modules/pdfjs-dist/cmaps/${filename}`]
    if (!address) throw new Error(`There is no ${filename}`)
    return new Uint8Array(await (await fetch(address)).arrayBuffer())
  }
}
