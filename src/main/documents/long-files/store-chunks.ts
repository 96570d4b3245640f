// Runs in the databases' process.
import { readFile } from 'node:fs/promises'
import type Connection from 'libsql'
import { buildAttachmentChunks, buildEmbeddedText } from './chunking'

export interface StoreChunksRequest {
  attachmentId: number
  filename: string
  mimeType: string
  /** The file that holds the text. */
  textPath: string
}

/** Cuts the text up and puts the chunks in the place of those that are there. Gives their number. */
export async function storeChunks(connection: Connection.Database, request: StoreChunksRequest): Promise<number> {
  // All that needs waiting, reading and chunking, is done before the transaction, whose function
  // has to run synchronously.
  const { attachmentId, filename, mimeType, textPath } = request
  // A file that can't be read counts as an empty one, and both end in the error below, before any
  // stored chunk is touched.
  const text = await readFile(textPath, 'utf8').catch(() => '')
  if (!text.trim()) throw new Error('Attachment content not found or empty')
  // The database reads a text only up to its first NUL character.
  const { parents, children } = await buildAttachmentChunks(text.replaceAll('\0', ' '), filename)
  // The old chunks go and the new ones come in one step, so a failure halfway brings the old ones
  // back. Immediate takes the write lock at the start instead of at the first change.
  connection
    .transaction(() => {
      // Chunks refer to parents, so they are deleted first and inserted last.
      connection.prepare('DELETE FROM session_attachment_chunk WHERE attachment_id = ?').run([attachmentId])
      connection.prepare('DELETE FROM session_attachment_parent WHERE attachment_id = ?').run([attachmentId])
      const insertParent = connection.prepare(
        `INSERT INTO session_attachment_parent
           (attachment_id, parent_order, section_path, doc_type, text, token_estimate, char_count)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      // Collects the new row ids in the order of parents, for the chunks to look up.
      const parentIds = parents.map(({ parentOrder, sectionPath = null, text, tokenEstimate, charCount }) => {
        const values = [attachmentId, parentOrder, sectionPath, mimeType, text, tokenEstimate, charCount]
        return insertParent.run(values).lastInsertRowid
      })
      const insertChunk = connection.prepare(
        `INSERT INTO session_attachment_chunk
           (attachment_id, parent_id, chunk_order, section_path, raw_text, embedded_text, token_estimate)
         VALUES (?, ?, ?, ?, ?, ?, ?)`,
      )
      for (const { parentOrder, chunkOrder, sectionPath, rawText, tokenEstimate } of children) {
        const embedded = buildEmbeddedText(filename, sectionPath, rawText)
        // Relies on parentOrder being the position in parents, counted from 0: a chunk with
        // parentOrder 2 gets the id of the third row inserted.
        const parentId = parentIds[parentOrder]
        insertChunk.run([attachmentId, parentId, chunkOrder, sectionPath ?? null, rawText, embedded, tokenEstimate])
      }
    })
    .immediate()
  return children.length
}
