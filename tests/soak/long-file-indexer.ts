// Indexes one long file, and goes on with it whenever that failed. long-files.soak.ts starts it, and kills it or its
// database process.
import { writeSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { book, openStoreWithModel, startLongFileProgram } from '../services/long-file-program'

for (const level of ['debug', 'info', 'warn', 'error'] as const) console[level] = () => {} // each kill is logged
const [folder = '', origin = ''] = process.argv.slice(2)
const STATES: Record<string, string> = { indexing: 'working', ready: 'done' }
const { ask, databases } = startLongFileProgram(await openStoreWithModel(folder, origin))

for (;;) {
  try {
    const owners = await ask('list-owners')
    const [attachment] = await ask(
      'get-attachments',
      owners.map(({ attachmentId }: any) => attachmentId),
    )
    if (!attachment) await ask('create', book)
    else if (attachment.status === 'failed') await ask('retry', attachment.id)
    // At once, or a line could die with us.
    writeSync(1, `${STATES[attachment?.status as string] ?? 'waiting'} ${databases.pid ?? 0}\n`)
  } catch (error) {
    if (!String(error).includes('database process ended')) throw error
  }
  await wait(20)
}
