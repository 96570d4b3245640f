import { appendFileSync, mkdirSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

const MAX_SIZE = 10 * 1024 * 1024

/** The file that lines are added to, each at once, so that a crash keeps the last one. When full it moves aside. */
export class LogFile {
  private size: number

  constructor(
    readonly path: string,
    private readonly maxSize = MAX_SIZE,
  ) {
    mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
    this.size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
  }

  append(line: string): void {
    if (this.size > this.maxSize) {
      renameSync(this.path, this.path.replace(/(\.log)?$/, '.old.log'))
      this.size = 0
    }
    const text = Buffer.from(`${line}\n`)
    appendFileSync(this.path, text, { mode: 0o600 })
    this.size += text.length
  }

  read(): string {
    return readFileSync(this.path, 'utf8')
  }

  clear(): void {
    writeFileSync(this.path, '', { mode: 0o600 })
    this.size = 0
  }
}
