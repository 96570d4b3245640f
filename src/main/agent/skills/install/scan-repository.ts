// Finds the skills in a repository.
import { chunk } from 'es-toolkit'
import type { Repository } from '../../../../shared/skills/github-repository'
import type { DetectedSkill } from '../../../../shared/skills/skills'
import { getLogger } from '../../../logging/logger'
import { MAX_FRONT_MATTER_LENGTH, readFrontMatter, SKILL_FILE } from '../skill-file'
import { fetchFileContent, fetchRepoContents, fetchRepoTree, isRefusal } from './github'

const MAX_DETECTED_SKILLS = 100
const FILES_AT_ONCE = 8
/** Each folder costs one of the few listings that GitHub answers. */
const MAX_FALLBACK_CATEGORY_DIRS = 10
const MAX_FALLBACK_OTHER_DIRS = 5
const log = getLogger('skills:github-fetcher')

export class SkillContentUnavailableError extends Error {
  override readonly name = 'SkillContentUnavailableError'
}

/**
 * An empty array counts as true here, so a repository whose listing holds no skill gives an empty
 * list at once. Only null leads to the search folder by folder.
 */
export async function detectSkillsInRepo(repository: Repository): Promise<DetectedSkill[]> {
  const folders = await listSkillFolders(repository)
  return folders ? describeSkills(repository, folders) : detectSkillsViaContents(repository)
}

/** Of all its skills; null when GitHub gives no whole listing. */
export async function listSkillFolders(repository: Repository): Promise<string[] | null> {
  const listing = await fetchRepoTree(repository).catch(error => {
    // A refusal goes on to the caller, as the search folder by folder would put still more
    // requests to the same service. Other errors become null and lead to that search.
    if (isRefusal(error)) throw error
    log.warn('Without the whole listing, the folders are looked at one by one:', error)
    return null
  })
  if (!listing) return null
  // The slash put in front lets one test match a SKILL.md at the top as well as deeper ones, but
  // not "MY-SKILL.md". The slice takes off the file name and its slash: "skills/pdf/SKILL.md"
  // gives "skills/pdf", and "SKILL.md" gives "", which stands for the top folder.
  return listing.tree
    .filter(({ type, path }) => type === 'blob' && `/${path}`.endsWith(`/${SKILL_FILE}`) && !isOfPackage(path))
    .map(({ path }) => path.slice(0, -SKILL_FILE.length - 1))
}

async function describeSkills(repository: Repository, all: readonly string[]): Promise<DetectedSkill[]> {
  const folders = all.slice(0, MAX_DETECTED_SKILLS)
  if (all.length > folders.length) log.warn(`Only the first ${MAX_DETECTED_SKILLS} of ${all.length} skills are listed`)
  const skills: DetectedSkill[] = []
  // Twenty folders are read as 8, 8 and 4, each group after the one before. The skills keep the
  // order of the listing, whichever file arrives first.
  for (const some of chunk(folders, FILES_AT_ONCE)) {
    // Each read catches its own error, as a single rejection would otherwise make Promise.all lose
    // the whole group. The empty array vanishes in flat().
    const read = some.map(folder =>
      describeSkill(repository, folder).catch(error => {
        log.warn(`The skill in "${folder}" could not be read:`, error)
        return []
      }),
    )
    skills.push(...(await Promise.all(read)).flat())
  }
  // Folders without one readable skill are an error, so that they don't look like a repository
  // that has none. If one of twenty could be read, that one is returned.
  if (skills.length || !folders.length) return skills
  const place = `${repository.owner}/${repository.repo}`
  throw new SkillContentUnavailableError(
    `Found ${folders.length} skill(s) in ${place} but failed to fetch their contents`,
  )
}

/** Packages bring skills along that are none of the repository. */
export const isOfPackage = (path: string) => path.split('/').includes('node_modules')

/** For repositories that are too large for one listing: looks where skills usually lie. */
async function detectSkillsViaContents(repository: Repository): Promise<DetectedSkill[]> {
  const skills: DetectedSkill[] = []
  let failure: unknown
  // Gives an empty list for a failed read, so that the search goes on elsewhere, and keeps the
  // last error for the end. A refusal ends the whole search.
  const orNothing = async <Item>(folder: string, read: Promise<Item[]>): Promise<Item[]> => {
    try {
      return await read
    } catch (error) {
      if (isRefusal(error)) throw error
      log.warn(`The folder "${folder}" could not be read:`, error)
      failure = error
      return []
    }
  }
  /** Takes the folder's skill, if it is one, and gives the folders in it. */
  const look = async (folder: string) => {
    const entries = await orNothing(folder, fetchRepoContents(repository, folder))
    const isSkill = entries.some(({ name, type }) => type === 'file' && name === SKILL_FILE)
    // Promise.all makes a list of the one skill, as orNothing expects. If reading it fails,
    // isSkill stays true, so the folder is not taken for a category.
    if (isSkill) skills.push(...(await orNothing(folder, Promise.all([describeSkill(repository, folder)]))))
    return { isSkill, folders: entries.filter(({ type }) => type === 'dir').map(({ path }) => path) }
  }

  const { folders: top } = await look('')
  let categories = 0
  for (const folder of top.includes('skills') ? (await look('skills')).folders : []) {
    const { isSkill, folders: inner } = await look(folder)
    const isCategory = !isSkill && inner.length > 0
    // A folder without SKILL.md that holds folders is a category, so "skills/office/pdf" is found
    // too. The counter rises for categories alone; the eleventh fails at 10 < 10, yet later
    // folders are still looked at as skills themselves.
    if (isCategory && categories++ < MAX_FALLBACK_CATEGORY_DIRS) for (const path of inner) await look(path)
  }
  // One skill found so far, even at the top, spares these listings.
  if (!skills.length) {
    const others = top.filter(path => path !== 'skills').slice(0, MAX_FALLBACK_OTHER_DIRS)
    for (const folder of others) for (const path of (await look(`${folder}/skills`)).folders) await look(path)
  }
  // Nothing was found because nothing could be read.
  if (!skills.length && failure) throw failure
  return skills
}

async function describeSkill(repository: Repository, path: string): Promise<DetectedSkill> {
  const text = await fetchFileContent(repository, path ? `${path}/${SKILL_FILE}` : SKILL_FILE)
  const { name, description } = readDescription(text)
  // For the top folder the path is "", whose last part is empty too, so a skill without a name
  // gets the repository's.
  return { name: name || path.split('/').at(-1) || repository.repo, path, ...(description && { description }) }
}

/** Also of a file that is no proper YAML, as people should see what the repository has. */
function readDescription(text: string): { name?: string; description?: string } {
  try {
    const { name, description } = readFrontMatter(text).fields
    return { name: asText(name), description: asText(description) }
  } catch {
    // Front matter that was refused for its length ends up here as well, so the cut bounds what
    // the expressions search.
    const top = text.slice(0, MAX_FRONT_MATTER_LENGTH)
    return { name: findLine(top, 'name'), description: findLine(top, 'description') }
  }
}

const asText = (value: unknown) => (typeof value === 'string' && value.trim() ? value : undefined)

function findLine(text: string, key: string): string | undefined {
  // Takes the rest of the first line that starts with the key, somewhere below a line of three
  // dashes. "description: Use when: asked" is no proper YAML, yet gives "Use when: asked". The key
  // goes into the pattern unescaped, so it must hold no special characters.
  const value = new RegExp(`^---\\s*$[\\s\\S]*?^${key}:(.*)$`, 'm').exec(text)?.[1]
  return asText(value?.trim().replace(/^["']|["']$/g, ''))
}
