import { CarrowDocument } from '../retrieval/documents/carrow-document'

/** The chunks of a text. The same text always gives the same ones, so that an interrupted file can go on. */
export async function cutIntoChunks(text: string): Promise<string[]> {
  const chunks = await CarrowDocument.fromText(text).chunk({ strategy: 'recursive', maxSize: 1200, overlap: 150 })
  return chunks.map(chunk => chunk.text)
}
