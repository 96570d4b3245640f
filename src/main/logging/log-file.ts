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
    this.makeFolder()
    this.size = statSync(path, { throwIfNoEntry: false })?.size ?? 0
  }

  append(line: string): void {
    const text = Buffer.from(`${line}\n`)
    this.write(() => {
      if (this.size > this.maxSize) {
        renameSync(this.path, this.path.replace(/(\.log)?$/, '.old.log'))
        this.size = 0
      }
      appendFileSync(this.path, text, { mode: 0o600 })
    })
    this.size += text.length
  }

  read(): string {
    return readFileSync(this.path, 'utf8')
  }

  clear(): void {
    this.write(() => writeFileSync(this.path, '', { mode: 0o600 }))
    this.size = 0
  }

  /** People may remove the folder while the program runs. */
  private write(run: () => void): void {
    try {
      run()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
      this.makeFolder()
      this.size = 0
      run()
    }
  }

  private makeFolder(): void {
    mkdirSync(dirname(this.path), { recursive: true, mode: 0o700 })
  }
}
