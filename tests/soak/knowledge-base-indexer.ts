// Makes one file of a knowledge base searchable, and lets it go on whenever it was stopped. knowledge-base.soak.ts starts
// it, and kills it or its database process.
import { writeSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startKnowledgeBaseProgram } from '../services/knowledge-base-program'
import { openStoreWithModel } from '../services/long-file-program'

for (const level of ['debug', 'info', 'warn', 'error'] as const) console[level] = () => {} // each kill is logged
const [folder = '', origin = ''] = process.argv.slice(2)
const STATES: Record<string, string> = { processing: 'working', done: 'done' }
const { ask, databases } = startKnowledgeBaseProgram(await openStoreWithModel(join(folder, 'user-data'), origin))

for (;;) {
  try {
    const [base] = await ask('kb:list')
    const { id } = base ?? (await ask('kb:create', { name: 'Books', embeddingModel: 'openai:text-embedding-3-small' }))
    const [file] = await ask('kb:file:list-paginated', id, 0, 100)
    const upload = { name: 'book.txt', path: join(folder, 'book.txt'), type: 'text/plain', size: 1 }
    if (!file) await ask('kb:file:upload', id, upload)
    else if (file.status === 'paused') await ask('kb:file:resume', file.id)
    else if (file.status === 'failed') throw new Error(`The file failed: ${file.error}`)
    // At once, or a line could die with us.
    writeSync(1, `${STATES[file?.status ?? ''] ?? 'waiting'} ${databases.pid ?? 0}\n`)
  } catch (error) {
    if (!String(error).includes('database process ended')) throw error
  }
  await wait(20)
}
