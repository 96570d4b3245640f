// What it costs to bring back a backup of many pictures, against reading, hashing and storing them alone.
import { createHash } from 'node:crypto'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { open, readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { median } from 'es-toolkit'
import { chooseFiles } from '../tests/app/attach-files'
import { startProgram } from '../tests/app/program'
import { listBackupEntries, makeZip } from '../tests/services/make-backups'
import type { Ratio } from './ratio'

const PICTURES = 45
const PICTURE_BYTES = 5_000_000
const ROUNDS = 5
/** What the program does after its first screen is no part of this, in milliseconds. */
const START_LASTS = 3000

export default async function bench(): Promise<Ratio[]> {
  const home = mkdtempSync(join(tmpdir(), 'parlane-restore-'))
  const backup = join(home, 'backup.zip')
  const times: number[] = []
  try {
    writeFileSync(backup, await makePictures())
    for (let round = 0; round <= ROUNDS; round++) {
      // The floor is taken right before the restore in each round, and only the ratio of the two
      // is kept.
      const floor = await measure(() => readHashAndStore(backup, home))
      const ours = await measureRestore(backup)
      if (round) times.push(ours / floor) // The first round also reads the archive from the disk.
    }
  } finally {
    rmSync(home, { recursive: true })
  }
  return [{ name: 'an archive of pictures, to reading, hashing and storing them', ratio: median(times), limit: 1.5 }]
}

/** With a warning, at which the program waits for people before it starts anew. */
async function makePictures(): Promise<Buffer> {
  const files = Object.fromEntries(
    Array.from({ length: PICTURES }, (_, index) => {
      // The digest of the index is repeated until the buffer is full. So each picture differs from
      // the others, yet is the same in every run. Its 5,000,000 bytes become 6,666,668 characters
      // of base64.
      const bytes = Buffer.alloc(PICTURE_BYTES, createHash('sha512').update(String(index)).digest())
      return [`picture:${index}`, { text: `data:image/png;base64,${bytes.toString('base64')}` }]
    }),
  )
  const warning = { code: 'session-read-failed', itemType: 'session', message: '' }
  const entries = await listBackupEntries({ files }, manifest => {
    return { ...manifest, warnings: [warning], stats: { ...manifest.stats, warningCount: 1 } }
  })
  return makeZip(entries)
}

async function measureRestore(backup: string): Promise<number> {
  // Each round gets a program of its own. Its start, the way to the settings and the wait for it
  // to settle all lie outside `measure`.
  const program = await startProgram()
  const { page } = program
  try {
    await page.evaluate(() => location.assign('#/?settings=general'))
    await page.getByRole('button', { name: 'Import and Restore' }).waitFor()
    await setTimeout(START_LASTS)
    // The `await` is needed: without it, `finally` would stop the program while the restore is
    // still being measured. The time ends when "Continue" appears, which the warning in the backup
    // brings about.
    return await measure(async () => {
      await chooseFiles(page, 'input[accept*=zip]', [backup])
      await page.getByRole('button', { name: 'Continue' }).waitFor()
    })
  } finally {
    await program.stop()
  }
}

async function readHashAndStore(backup: string, folder: string): Promise<void> {
  const archive = await readFile(backup)
  for (let index = 0; index < PICTURES; index++) {
    // Takes the raw bytes of the archive without unpacking them; index 1 covers bytes 5,000,000 to
    // 10,000,000. `subarray` stops at the end of the archive, so the slices are full only if it
    // holds at least 225 MB.
    const picture = archive.subarray(index * PICTURE_BYTES, (index + 1) * PICTURE_BYTES)
    createHash('sha256').update(picture).digest()
    const file = await open(join(folder, String(index)), 'w')
    await file.writeFile(`data:image/png;base64,${picture.toString('base64')}`)
    // Waits until the data has been handed to the disk, so the floor includes more than filling
    // the system's cache.
    await file.datasync()
    await file.close()
  }
}

async function measure(run: () => Promise<void>): Promise<number> {
  const begun = performance.now()
  await run()
  return performance.now() - begun
}
