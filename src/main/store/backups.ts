// Dated copies of the settings file: one an hour for two days, one a day for thirty. Clocks jump, so the last few stay
// whatever their age, and a copy from the future stands back behind all others.
import { copyFileSync, existsSync, readdirSync, readFileSync, renameSync } from 'node:fs'
import { lstat, readFile, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { getLogger } from '../logging/logger'
import { type FileWriter, unfinishedPath } from './file-writer'

const CONFIG_FILE = 'config.json'
const BACKUP_PREFIX = 'config-backup-'
const configBackupFilenamePattern = /^config-backup-\d{4}-\d{2}-\d{2}T\d{2}_\d{2}_\d{2}\.\d{3}Z\.json$/
const INTERVAL = 600_000
const HOUR = 3_600_000
const KEPT_ALWAYS = 3

export interface Backup {
  filename: string
  filepath: string
  /** When it was made; 0 when the name holds no possible time. */
  dateMs: number
}

const log = getLogger('store-node')

export class Backups {
  readonly configPath: string
  private timer: NodeJS.Timeout | undefined
  private latestStep: Promise<void> = Promise.resolve()

  constructor(
    private readonly folder: string,
    private readonly files: FileWriter,
  ) {
    this.configPath = join(folder, CONFIG_FILE)
  }

  /** Puts the newest readable copy in the place of a settings file that can't be read. */
  restoreIfNeeded(): void {
    if (!existsSync(this.configPath) || checkConfigValid(this.configPath)) return
    log.error('config.json is invalid.')
    const now = Date.now()
    const isFuture = ({ dateMs }: Backup) => Number(dateMs > now)
    const backups = this.getBackups().sort((a, b) => isFuture(b) - isFuture(a))
    const usable = backups.findLast(({ filepath }) => checkConfigValid(filepath))
    if (!usable) {
      renameSync(this.configPath, join(this.folder, 'config-unreadable.json'))
      return
    }
    const unfinished = unfinishedPath(this.configPath)
    copyFileSync(usable.filepath, unfinished)
    renameSync(unfinished, this.configPath)
    log.info('use backup:', usable.filepath)
  }

  /** Makes copies from now on. Stopped while the machine sleeps. */
  start(): void {
    clearInterval(this.timer)
    this.timer = setInterval(() => void this.runAutomaticPass(), INTERVAL)
    this.timer.unref()
  }

  /** Resolves when the copies that were under way are done. */
  stop(): Promise<void> {
    clearInterval(this.timer)
    return this.latestStep
  }

  runAutomaticPass(now = new Date()): Promise<void> {
    return this.inTurn(() => this.pass(now))
  }

  /** Makes a copy, due or not, once the file holds what it was just given. */
  copyAtOnce(): Promise<void> {
    return this.inTurn(async () => {
      await this.files.settled(this.configPath)
      await this.backup()
    })
  }

  /** One after the other, as each looks at what the earlier one has made. */
  private inTurn(step: () => Promise<void>): Promise<void> {
    this.latestStep = this.latestStep.then(step)
    return this.latestStep
  }

  private async pass(now: Date): Promise<void> {
    try {
      if (existsSync(this.configPath) && this.needBackup(now)) {
        const path = await this.backup(now)
        if (path) log.info('auto backup:', path)
      }
      await this.clearBackups(now)
    } catch (error) {
      log.error('auto backup error:', error)
    }
  }

  needBackup(now = new Date()): boolean {
    const newest = this.getBackups().findLast(({ dateMs }) => dateMs <= now.getTime())
    return !newest || now.getTime() - newest.dateMs > INTERVAL
  }

  async backup(now = new Date()): Promise<string | null> {
    if (!existsSync(this.configPath)) {
      log.error('skip backup because config.json does not exist.')
      return null
    }
    if (!checkConfigValid(this.configPath)) {
      log.error('skip backup because config.json is invalid.')
      return null
    }
    const path = join(this.folder, `${BACKUP_PREFIX}${now.toISOString().replaceAll(':', '_')}.json`)
    try {
      const text = await readFile(this.configPath, 'utf8')
      await this.files.write(path, () => text)
    } catch (error) {
      log.error('Failed to backup config:', error)
      return null
    }
    log.info('backup config to:', path)
    return path
  }

  /** Oldest first. */
  getBackups(): Backup[] {
    const backups: Backup[] = []
    for (const filename of readdirSync(this.folder)) {
      if (!filename.startsWith(BACKUP_PREFIX)) continue
      if (configBackupFilenamePattern.test(filename)) {
        backups.push({ filename, filepath: join(this.folder, filename), dateMs: timeOf(filename) })
      } else {
        log.warn('Ignoring invalid config backup filename:', filename)
      }
    }
    return backups.sort((a, b) => a.dateMs - b.dateMs)
  }

  /** Keeps the newest copy of each hour since yesterday and of each day before, thirty days back. */
  async clearBackups(now = new Date()): Promise<void> {
    const today = new Date(now).setHours(0, 0, 0, 0)
    const yesterday = today - 24 * HOUR
    const oldest = today - 720 * HOUR
    const newestOf = new Map<string, Backup>()
    const obsolete: Backup[] = []
    const backups = this.getBackups()
    for (const [index, backup] of backups.entries()) {
      if (backup.dateMs < oldest) {
        if (index < backups.length - KEPT_ALWAYS) obsolete.push(backup)
        continue
      }
      const time = new Date(backup.dateMs).toISOString()
      const period = time.slice(0, backup.dateMs < yesterday ? 'YYYY-MM-DD'.length : 'YYYY-MM-DDTHH'.length)
      const earlier = newestOf.get(period)
      if (earlier) obsolete.push(earlier)
      newestOf.set(period, backup)
    }
    if (!obsolete.length) return
    log.info(`Clearing ${obsolete.length} old backup(s)...`)
    try {
      await Promise.all(obsolete.map(backup => this.remove(backup)))
      log.info('Finished clearing old backups.')
    } catch (error) {
      log.error('Failed to clear some backups:', error)
    }
  }

  private async remove({ filename, filepath }: Backup): Promise<void> {
    if ((await lstat(filepath)).isFile()) return rm(filepath, { force: true })
    log.warn('Skip deleting config backup because it is not a file:', filename)
  }
}

/** Whether the file can be read and parses. */
export function checkConfigValid(path: string): boolean {
  try {
    JSON.parse(readFileSync(path, 'utf8'))
    return true
  } catch {
    return false
  }
}

function timeOf(filename: string): number {
  return Date.parse(filename.slice(BACKUP_PREFIX.length, -'.json'.length).replaceAll('_', ':')) || 0
}
