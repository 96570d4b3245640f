// The program's own skills, kept as folders like all others. They are written from the texts that ship with it, and
// brought up to date by the hosted service, which also has translations and further ones.
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Mutex, once } from 'es-toolkit'
import { z } from 'zod'
import { addresses } from '../../../../shared/addresses'
import { lenient } from '../../../../shared/lenient'
import { boundedAnswer } from '../../../../shared/requests/bounded-answer'
import { isValidSkillName } from '../../../../shared/skills/skills'
import { getLogger } from '../../../logging/logger'
import { FileWriter } from '../../../store/file-writer'
import { SkillRoot } from '../skill-root'
import { splitFrontMatter } from '../split-front-matter'
import { hashSkillContent } from './content-hash'
import { builtinSkills, readSeedText } from './seeds'

/**
 * Holds for one request. A sync that fetches the list and three changed skills makes four, so it
 * can wait four times as long.
 */
const FETCH_TIMEOUT_MS = 10_000
const MANIFEST_FILE = 'manifest.json'
const log = getLogger('skills:builtin-sync')

/**
 * One entry that doesn't fit refuses the whole manifest. readManifest then returns an empty one,
 * and the next seeding puts the shipped texts in place of fetched ones.
 */
const ManifestSchema = z.object({
  skills: z.record(
    z.string(),
    z.object({
      version: z.number(),
      /** Of the text in that language in which it was fetched. */
      hash: z.string(),
      updatedAt: z.number(),
      origin: z.enum(['seed', 'remote']),
    }),
  ),
  /** 0 before the first time. */
  syncedAt: z.number().default(0),
})
export type BuiltinSkillManifest = z.infer<typeof ManifestSchema>

/**
 * The items stay unknown here and are checked one by one in the sync, so that a bad one is skipped
 * without losing the list.
 */
const ListSchema = z.object({ data: z.array(z.unknown()) })
const SummarySchema = z.object({ name: z.string().min(1), hash: z.string(), version: lenient(z.number()) })
type Summary = z.infer<typeof SummarySchema>

export class BuiltinSkills {
  readonly path: string
  private readonly root: SkillRoot
  private readonly files = new FileWriter()
  /** A skill and its entry in the manifest change together. Nobody holds this while waiting for the network. */
  private readonly writing = new Mutex()
  /**
   * Held for a whole sync, network included, so that a sync in another language starts after this
   * one has stored its texts and hashes. It is taken before `writing`; the opposite order could
   * lock both up.
   */
  private readonly syncing = new Mutex()

  constructor(userData: string) {
    this.path = join(userData, 'builtin-skills')
    this.root = new SkillRoot(this.path, false)
  }

  /**
   * Remains of an interrupted run are dealt with before seeding makes this run's first writes.
   */
  async start(): Promise<void> {
    await this.root.recover()
    await this.files.removeUnfinished(this.path)
    await this.ensureBuiltinSeeded()
  }

  /** Writes the texts that ship with the program where there is none, or an older one of them. */
  async ensureBuiltinSeeded(): Promise<void> {
    // A failure is logged and not thrown, so a start or sync goes on with the folders that are
    // there. The manifest then stays unwritten, and seeds without an entry are written again next
    // time.
    try {
      const seeds = await readSeeds()
      await this.change(async manifest => {
        const write = async ({ name, version, text, hash }: Seed) => {
          const file = join(this.path, name, 'SKILL.md')
          const entry = manifest.skills[name]
          // A seed is skipped if its file exists and the entry is either fetched or has the hash
          // of the shipped text. After an update of the program that alters a body, the hashes
          // differ and the new text is written.
          if (entry && (entry.origin === 'remote' || entry.hash === hash) && existsSync(file)) return
          await this.files.write(file, () => text)
          manifest.skills[name] = { version, hash, updatedAt: Date.now(), origin: 'seed' }
        }
        await Promise.all(seeds.map(write))
      })
    } catch (error) {
      log.error('ensureBuiltinSeeded failed', error)
    }
  }

  /** Whether a skill has changed. Without the service everything stays as it is. */
  async syncBuiltinSkills(language?: string): Promise<boolean> {
    await this.syncing.acquire()
    try {
      // Comes first so that the skills exist even if the service doesn't answer, and so that a
      // listed hash equal to a shipped one needs no fetch.
      await this.ensureBuiltinSeeded()
      const list = ListSchema.safeParse(await fetchJson('', language))
      if (!list.success) {
        log.warn('No usable list of built-in skills came; those on this machine stay')
        return false
      }
      let changes = 0
      for (const item of list.data.data) {
        const summary = SummarySchema.safeParse(item)
        if (summary.success && (await this.update(summary.data, language))) changes++
      }
      // Set once the list has been worked through, even when no skill changed or some were
      // refused.
      await this.change(async manifest => {
        manifest.syncedAt = Date.now()
      })
      log.info(`Built-in skills: ${list.data.data.length} listed, ${changes} updated`)
      return changes > 0
    } finally {
      this.syncing.release()
    }
  }

  private async update({ name, hash, version }: Summary, language: string | undefined): Promise<boolean> {
    if (!isValidSkillName(name)) log.warn('The service lists a skill with an invalid name:', name)
    // The name becomes part of an address and of a folder path, so it must be valid before either
    // is built. Whether to fetch depends on the hash alone: a new version number with the same
    // hash changes nothing.
    if (!isValidSkillName(name) || (await this.readManifest()).skills[name]?.hash === hash) return false
    try {
      const { SkillDetailSchema, writeSkill } = await import('./write-skill')
      // A failed fetch gives null, which parse refuses, so it ends in the catch below like any bad
      // answer.
      const { data: detail } = z.object({ data: SkillDetailSchema }).parse(await fetchJson(`/${name}`, language))
      const computed = hashSkillContent(detail.body, detail.files)
      if (detail.hash && detail.hash !== computed) log.warn(`${name} has the hash ${computed}, not ${detail.hash}`)
      await this.change(async manifest => {
        await this.root.install(async folder => {
          // The listed name replaces the one in the detail, so that folder, front matter and
          // manifest key agree.
          await writeSkill(folder, { ...detail, name })
          return name
        })
        // Reached after the install has succeeded. The service's own hash is preferred even if it
        // differs from the computed one, because the next list is compared with it.
        manifest.skills[name] = {
          version: detail.version ?? version ?? 1,
          hash: detail.hash || computed,
          updatedAt: Date.now(),
          origin: 'remote',
        }
      })
      return true
    } catch (error) {
      // The entry keeps its old hash, so the next sync tries this skill again.
      log.warn(`The built-in skill ${name} stays as it is:`, error)
      return false
    }
  }

  /** Empty when there is none that can be read: then all texts are written anew. */
  async readManifest(): Promise<BuiltinSkillManifest> {
    try {
      return ManifestSchema.parse(JSON.parse(await readFile(this.manifestFile, 'utf8')))
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'ENOENT') log.warn('The list of built-in skills is damaged:', error)
      return { skills: {}, syncedAt: 0 }
    }
  }

  /** The manifest is written when it differs afterwards. */
  private async change(work: (manifest: BuiltinSkillManifest) => Promise<void>): Promise<void> {
    await this.writing.acquire()
    try {
      const manifest = await this.readManifest()
      const before = JSON.stringify(manifest)
      await work(manifest)
      const isSame = JSON.stringify(manifest) === before
      if (!isSame) await this.files.write(this.manifestFile, () => JSON.stringify(manifest, null, 2))
    } finally {
      this.writing.release()
    }
  }

  private get manifestFile(): string {
    return join(this.path, MANIFEST_FILE)
  }
}

interface Seed {
  name: string
  version: number
  text: string
  hash: string
}

/**
 * Read and hashed once per run. Callers share the same array and must not alter it.
 */
const readSeeds = once(
  (): Promise<Seed[]> =>
    Promise.all(
      builtinSkills.map(async ({ name, version }) => {
        const text = await readSeedText(name)
        // The front matter is left out, because the service's hash covers the body of a skill
        // without files in the same way.
        return { name, version, text, hash: hashSkillContent(splitFrontMatter(text).body) }
      }),
    ),
)

/** Null on any failure. */
async function fetchJson(path: string, language: string | undefined): Promise<unknown> {
  const query = language ? `?lang=${encodeURIComponent(language)}` : ''
  // For "/loftwell" and "fr" this ends in "/api/builtin_skills/loftwell?lang=fr"; the empty path
  // asks for the list.
  const address = `${addresses.apiOrigin}/api/builtin_skills${path}${query}`
  try {
    const { request } = await import('../../../network/network')
    const response = await request(address, { signal: AbortSignal.timeout(FETCH_TIMEOUT_MS) })
    // The `await` keeps a failure while reading or parsing inside this try; without it the caller
    // would get the rejection instead of null.
    if (response.ok) return await boundedAnswer(response).json()
    log.warn(`${address} answered with status ${response.status}`)
    await response.body?.cancel()
  } catch (error) {
    log.warn(`${address} can't be reached:`, error)
  }
  return null
}
