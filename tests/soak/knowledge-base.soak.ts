// Kills the program or its database process while a file of a knowledge base is made searchable, and lets it go on each
// time. In the end every chunk is there once.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Connection from 'libsql'
import { cutIntoChunks } from '../../src/main/documents/knowledge-base/chunking'
import { makeBook } from '../services/long-file-program'
import { startModelService } from '../services/model-service'
import { indexAndDisturb } from './disturb-indexer'

/** About 400 chunks. */
const BOOK = makeBook(440_000)

export default async function soak(rounds: number): Promise<void> {
  for (const level of ['debug', 'info', 'warn', 'error'] as const) console[level] = () => {} // each end is logged
  const chunks = (await cutIntoChunks(BOOK)).map(({ text }) => text)
  let files = 0
  let repeated = 0
  for (let done = 0; done < rounds; files++) {
    const folder = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
    writeFileSync(join(folder, 'book.txt'), BOOK)
    const models = await startModelService()
    while (await indexAndDisturb('knowledge-base-indexer.ts', folder, models, ['program', 'databases'])) done++
    const stored = readChunks(folder)
    const different = chunks.findIndex((chunk, place) => chunk !== stored[place])
    if (stored.length !== chunks.length || different >= 0) {
      throw new Error(
        `After ${done} rounds, in ${folder}: ${stored.length} chunks for ${chunks.length}, and number ${different} differs`,
      )
    }
    repeated += models.requests.reduce((sum, { embeds = [] }) => sum + embeds.length, 0) - chunks.length
    await models.close()
    rmSync(folder, { recursive: true, maxRetries: 5 })
  }
  console.log(`${files} files with ${chunks.length} chunks became whole; ${repeated} texts were embedded again`)
}

/** Whatever the table holds, in the order of the text. */
function readChunks(folder: string): string[] {
  const database = new Connection(join(folder, 'user-data', 'parlane-databases', 'parlane_kb.db'))
  const rows = database
    .prepare(
      `SELECT json_extract(metadata, '$.text') AS text FROM kb_1 WHERE embedding IS NOT NULL
       ORDER BY json_extract(metadata, '$.chunkIndex')`,
    )
    .all([]) as { text: string }[]
  database.close()
  return rows.map(({ text }) => text)
}
