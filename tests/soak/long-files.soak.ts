// Kills the program, its database process or the service while a long file is indexed. Each time a retry must go on where
// it stopped, until every chunk has its vector.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Connection from 'libsql'
import { makeBook, openStoreWithModel, QUESTION, SENTENCE, startLongFileProgram } from '../services/long-file-program'
import { type ModelService, startModelService } from '../services/model-service'
import { indexAndDisturb } from './disturb-indexer'

const BATCH = 50
const DISTURBANCES = ['program', 'databases', 'service'] as const

export default async function soak(rounds: number): Promise<void> {
  for (const level of ['debug', 'info', 'warn', 'error'] as const) console[level] = () => {} // each end is logged
  let files = 0
  let repeated = 0
  for (let done = 0; done < rounds; files++) {
    const folder = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
    const models = await startModelService()
    const store = await openStoreWithModel(folder, models.origin)
    await store.blobs.setStoreBlob('file:book', makeBook(300_000))
    store.backups.stop()
    let disturbances = 0
    while (await indexAndDisturb('long-file-indexer.ts', folder, models, DISTURBANCES)) disturbances++
    try {
      repeated += await check(folder, models, disturbances)
    } catch (error) {
      throw new Error(
        `After ${done + disturbances} rounds, in ${folder}: ${error instanceof Error ? error.message : error}`,
      )
    }
    done += disturbances
    await models.close()
    rmSync(folder, { recursive: true })
  }
  console.log(`${files} files were indexed whole; ${repeated} texts were embedded again`)
}

/** Gives how many texts were embedded more than once. */
async function check(folder: string, models: ModelService, disturbances: number): Promise<number> {
  const endings = await Promise.all(models.requests.map(({ ended }) => ended))
  const embedded = models.requests.flatMap(({ embeds = [] }, index) => (endings[index]?.how === 'cut' ? [] : embeds))

  const store = await openStoreWithModel(folder, models.origin)
  store.backups.stop()
  const { ask, stop } = startLongFileProgram(store)
  const { attachmentCount, chunkCount, vectorIndexNames, recentAttachments } = await ask('get-debug-snapshot')
  const [attachment] = recentAttachments
  const [hit] = await ask('query', { attachmentIds: [attachment.id], query: QUESTION })
  await stop()
  const vectors = new Connection(join(folder, 'parlane-databases', 'parlane_session_rag_vectors.db'))
  const [{ count }] = vectors.prepare(`SELECT count(*) AS count FROM ${vectorIndexNames[0]}`).all([]) as any
  vectors.close()

  if (attachmentCount !== 1 || vectorIndexNames.length !== 1) throw new Error('The file was lost or doubled')
  if (attachment.totalChunks !== chunkCount || count !== chunkCount) {
    throw new Error(`Of ${attachment.totalChunks} chunks ${chunkCount} are stored and ${count} have a vector`)
  }
  if (!hit?.text.includes(SENTENCE)) throw new Error(`The question found ${hit?.text}`)
  const repeated = embedded.length - chunkCount
  if (repeated > disturbances * BATCH)
    throw new Error(`${repeated} texts were embedded again after ${disturbances} ends`)
  return repeated
}
