// The files of a skill that is being installed, wherever they come from.
import { isUtf8 } from 'node:buffer'
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { mkdir, writeFile } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { chunk, sumBy } from 'es-toolkit'
import type { SkillInstallResult, SkillSource } from '../../../../shared/skills/skills'
import { getLogger } from '../../../logging/logger'
import { parseSkillFile, SKILL_FILE } from '../skill-file'
import { normalizeSkillFilePath } from '../skill-file-path'
import { type SkillRoot, SOURCE_FILE } from '../skill-root'

const MIB = 1024 * 1024
export const MAX_SKILL_SIZE_BYTES = 50 * MIB
/** Read and written at the same time. */
const FILES_AT_ONCE = 8
const log = getLogger('skills:installer')

export interface PackageFile {
  /** Relative to the skill. */
  path: string
  size: number
  isExecutable: boolean
  read(): Promise<Uint8Array>
}

export interface SkillPackage {
  files: PackageFile[]
  source: SkillSource
  /** Where people have to allow it: the text that they have read, or "" before. */
  allowed?: string
}

/** Whatever goes wrong is told in the answer, and leaves everything as it was. */
export async function installPackage(
  root: SkillRoot,
  prepare: () => Promise<SkillPackage>,
): Promise<SkillInstallResult> {
  try {
    const { files, source, allowed } = await prepare()
    checkSize(sumBy(files, ({ size }) => size))
    const skillName = await root.install(async folder => {
      await writeFiles(folder, files)
      const skill = parseSkillFile(join(folder, SKILL_FILE))
      if (!skill) throw new Error('Invalid SKILL.md: missing required fields (name, description)')
      const toAllow = allowed === undefined ? undefined : describeSkill(folder)
      if (toAllow !== allowed) throw new NotAllowedYet(skill.metadata.name, toAllow)
      const written = { ...source, installedAt: new Date().toISOString() }
      await writeFile(join(folder, SOURCE_FILE), JSON.stringify(written, null, 2), { flush: true })
      return skill.metadata.name
    })
    log.info(`Installed the skill ${skillName} from ${source.repo ?? source.type}`)
    return { success: true, skillName }
  } catch (error) {
    if (error instanceof NotAllowedYet) return { success: false, skillName: error.skillName, toAllow: error.toAllow }
    log.error('A skill could not be installed:', error)
    return { success: false, skillName: '', error: error instanceof Error ? error.message : 'Unknown error' }
  }
}

class NotAllowedYet extends Error {
  constructor(
    readonly skillName: string,
    readonly toAllow: string | undefined,
  ) {
    super('People have to allow it first')
  }
}

/** In letters. Nobody reads more, and what stands further down would be allowed unread. */
const LONGEST_READABLE_TEXT = 50_000
const MOST_SHOWN_FILES = 50

/**
 * What people read before they allow a skill: its files, and the texts of those that are texts, as far as anybody reads
 * on. It changes with every byte of the skill, as commands may still run.
 */
function describeSkill(folder: string): string {
  const entries = readdirSync(folder, { withFileTypes: true, recursive: true }).filter(entry => entry.isFile())
  const paths = entries.map(({ parentPath, name }) => relative(folder, join(parentPath, name))).sort()
  const sum = createHash('sha256')
  const text = readFileSync(join(folder, SKILL_FILE), 'utf8')
  const texts: string[] = []
  let room = LONGEST_READABLE_TEXT - text.length
  const lines = paths.map(path => {
    const bytes = readFileSync(join(folder, path))
    sum.update(JSON.stringify([path, bytes.length])).update(bytes)
    const line = `${path} (${bytes.length} bytes)`
    if (path === SKILL_FILE) return line
    if (bytes.length > room || !isUtf8(bytes) || bytes.includes(0)) return `${line}, not shown here`
    room -= bytes.length
    texts.push(`── ${path} ──\n${bytes}`)
    return line
  })
  const more = lines.length - MOST_SHOWN_FILES
  if (text.length > LONGEST_READABLE_TEXT)
    throw new Error(
      `${SKILL_FILE} is too long to be read before it is allowed (${LONGEST_READABLE_TEXT} letters at most).`,
    )
  return [
    [
      ...lines.slice(0, MOST_SHOWN_FILES),
      ...(more > 0 ? [`… ${more} more ${more === 1 ? 'file' : 'files'}`] : []),
    ].join('\n'),
    text,
    ...texts,
    `sha256 ${sum.digest('hex')}`,
  ].join('\n\n')
}

async function writeFiles(folder: string, files: readonly PackageFile[]): Promise<void> {
  let size = 0
  const write = async ({ path, isExecutable, read }: PackageFile) => {
    const normal = normalizeSkillFilePath(path)
    if (normal === null) throw new Error(`Invalid file path in skill: ${path}`)
    if (normal.toLowerCase() === SOURCE_FILE) return // ours takes its place
    const bytes = await read()
    size += bytes.length
    checkSize(size) // more may come than was announced
    await mkdir(dirname(join(folder, normal)), { recursive: true })
    await writeFile(join(folder, normal), bytes, { mode: isExecutable ? 0o755 : 0o644, flush: true })
  }
  for (const some of chunk([...files], FILES_AT_ONCE)) {
    // All have ended before the folder is used or removed.
    const results = await Promise.allSettled(some.map(write))
    const failed = results.find(result => result.status === 'rejected')
    if (failed) throw failed.reason
  }
}

function checkSize(bytes: number): void {
  if (bytes <= MAX_SKILL_SIZE_BYTES) return
  throw new Error(`Skill package too large (${Math.round(bytes / MIB)}MB, max ${MAX_SKILL_SIZE_BYTES / MIB}MB).`)
}
