import { type Page, splitIntoPages } from '../../../shared/files/page-markers'
import { CarrowDocument } from '../retrieval/documents/carrow-document'

/** A piece of one page. */
export type Chunk = Page

/** The chunks of a text. The same text always gives the same ones, so that an interrupted file can go on. */
export async function cutIntoChunks(text: string): Promise<Chunk[]> {
  const pages = splitIntoPages(text).map(({ text, sectionPath }) => ({ text, metadata: { sectionPath } }))
  const document = new CarrowDocument(pages, 'text')
  const chunks = await document.chunk({ strategy: 'recursive', maxSize: 1200, overlap: 150 })
  return chunks.map(({ text, metadata }) => ({ text, ...(metadata as Pick<Chunk, 'sectionPath'>) }))
}
