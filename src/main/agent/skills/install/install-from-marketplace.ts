// The marketplace names a repository and a skill, but not the folder in which it lies.
import { uniq } from 'es-toolkit'
import { parseGitHubUrl, type Repository } from '../../../../shared/skills/github-repository'
import type { DetectedSkill, MarketplaceSkillEntry, SkillInstallResult } from '../../../../shared/skills/skills'
import type { SkillRoot } from '../skill-root'
import { installSkillFromGitHub, NO_SKILL_FILE } from './install-from-github'
import { detectSkillsInRepo, listSkillFolders } from './scan-repository'

export async function installSkillFromMarketplace(
  root: SkillRoot,
  entry: MarketplaceSkillEntry,
): Promise<SkillInstallResult> {
  const refuse = (error: string) => ({ success: false, skillName: entry.name, error })
  const repository = parseGitHubUrl(entry.source)
  if (!repository) return refuse(`Invalid source URL: ${entry.source}`)
  try {
    const names = getMarketplaceSkillCandidates(entry)
    for await (const path of findSkill(repository, names)) {
      const result = await installSkillFromGitHub(root, repository, path, 'marketplace')
      if (result.success) return result
      if (result.error !== NO_SKILL_FILE) return refuse(result.error ?? 'Unknown error')
    }
    return refuse(NO_SKILL_FILE)
  } catch (error) {
    return refuse(error instanceof Error ? error.message : 'Unknown error')
  }
}

export function getMarketplaceSkillCandidates({ name, skillId, id }: MarketplaceSkillEntry): string[] {
  return uniq([name, skillId, id.split('/').at(-1) ?? ''].filter(candidate => candidate.trim()))
}

/** Where it may lie, the likeliest first. One that only resembles it, or is the only one there, is another skill. */
async function* findSkill(repository: Repository, names: readonly string[]): AsyncGenerator<string> {
  const folders = await listSkillFolders(repository)
  // Each folder that is looked at costs one of the few listings, and the usual ones cost least.
  const usual = names.flatMap(name => [`skills/${name}`, `.claude/skills/${name}`, name])
  yield* folders ? names.flatMap(name => folders.find(folder => getLastName(folder) === name) ?? []) : usual
  const path = findByName(await detectSkillsInRepo(repository), names)
  if (path !== undefined) yield path
}

/** Its folder may have another name than the skill. */
export function findByName(skills: readonly DetectedSkill[], names: readonly string[]): string | undefined {
  const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()
  const rules: ((skill: DetectedSkill, name: string) => boolean)[] = [
    (skill, name) => skill.name === name,
    (skill, name) => isSame(skill.name, name),
    (skill, name) => isSame(getLastName(skill.path), name),
  ]
  for (const isMeant of rules) {
    for (const name of names) {
      const skill = skills.find(candidate => isMeant(candidate, name))
      if (skill) return skill.path
    }
  }
  return undefined
}

const getLastName = (path: string) => path.split('/').at(-1) ?? ''
