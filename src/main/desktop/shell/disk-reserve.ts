// Room for what people write last: when their disk gets full while the program runs, this file gives way.
import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { promisify } from 'node:util'
import { freeRoom } from './database-copies'

const SIZE = 20_000_000
/** Below this a disk counts as full: a browser that can't write any more closes its databases, and deletes some. */
const FULL = 5_000_000
const PLENTY = 500_000_000

export class DiskReserve {
  private checking: Promise<void> | undefined

  constructor(
    private readonly file: string,
    private readonly readFreeRoom = freeRoom,
  ) {}

  /** To be called every few seconds. */
  check(): Promise<void> {
    this.checking ??= this.adjust().finally(() => {
      this.checking = undefined
    })
    return this.checking
  }

  private async adjust(): Promise<void> {
    const free = this.readFreeRoom(dirname(this.file))
    if (free < FULL) await rm(this.file, { force: true })
    if (free < PLENTY || existsSync(this.file)) return
    // Zeros would take no room on some disks.
    await writeFile(`${this.file}.new`, await promisify(randomBytes)(SIZE))
    await rename(`${this.file}.new`, this.file)
  }
}
