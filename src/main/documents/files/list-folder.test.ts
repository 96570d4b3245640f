import { mkdirSync, mkdtempSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { listFolder } from './list-folder'

test.runIf(process.platform === 'linux')(
  'a link that takes a folder’s place after the check shows nothing',
  async () => {
    const base = mkdtempSync(join(tmpdir(), 'parlane-list-'))
    const [open, closed] = [join(base, 'open'), join(base, 'closed')]
    for (const folder of [open, closed]) mkdirSync(folder)
    writeFileSync(join(open, 'a'), '')
    writeFileSync(join(closed, 'secret'), '')
    const swap = async () => {
      renameSync(open, join(base, 'moved'))
      symlinkSync(closed, open)
    }
    expect(await listFolder(open, swap)).toBe('file\t0\ta')
    rmSync(base, { recursive: true })
  },
)
