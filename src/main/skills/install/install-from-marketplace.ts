// The marketplace names a repository and a skill, but not the folder in which it lies.
import { maxBy, uniq } from 'es-toolkit'
import { parseGitHubUrl } from '../../../shared/skills/github-repository'
import type { DetectedSkill, MarketplaceSkillEntry, SkillInstallResult } from '../../../shared/skills/skills'
import type { SkillRoot } from '../skill-root'
import { installSkillFromGitHub, NO_SKILL_FILE } from './install-from-github'
import { detectSkillsInRepo } from './scan-repository'

/** Names whose words are alike in this part are taken for the same. */
const MIN_LIKENESS = 0.6

export async function installSkillFromMarketplace(
  root: SkillRoot,
  entry: MarketplaceSkillEntry,
): Promise<SkillInstallResult> {
  const refuse = (error: string) => ({ success: false, skillName: entry.name, error })
  const repository = parseGitHubUrl(entry.source)
  if (!repository) return refuse(`Invalid source URL: ${entry.source}`)
  try {
    const names = getMarketplaceSkillCandidates(entry)
    const found = resolveSkillPath(await detectSkillsInRepo(repository), names)
    const usual = names.flatMap(name => [`skills/${name}`, `.claude/skills/${name}`, name])
    for (const path of uniq([...(found ? [found] : []), ...usual, ''])) {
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

/** The folder of the skill that is meant most likely; "" when none is. */
export function resolveSkillPath(skills: readonly DetectedSkill[], names: readonly string[]): string {
  const lastOf = ({ path }: DetectedSkill) => path.split('/').at(-1) ?? ''
  const isSame = (a: string, b: string) => a.toLowerCase() === b.toLowerCase()
  const rules: ((skill: DetectedSkill, name: string) => boolean)[] = [
    (skill, name) => skill.name === name,
    (skill, name) => isSame(skill.name, name),
    (skill, name) => isSame(lastOf(skill), name),
  ]
  for (const isMeant of rules) {
    for (const name of names) {
      const skill = skills.find(candidate => isMeant(candidate, name))
      if (skill) return skill.path
    }
  }
  const likeness = (skill: DetectedSkill) =>
    Math.max(...names.flatMap(name => [skill.name, lastOf(skill)].map(text => compareWords(name, text))))
  const best = maxBy([...skills], likeness)
  if (best && likeness(best) >= MIN_LIKENESS) return best.path
  return skills.length === 1 ? (skills[0]?.path ?? '') : ''
}

/** How many of the words they share, from 0 to 1. */
function compareWords(a: string, b: string): number {
  const wordsOf = (text: string): string[] => text.toLowerCase().match(/[a-z0-9]+/g) ?? []
  const [words, others] = [wordsOf(a), wordsOf(b)]
  if (!words.length || !others.length) return 0
  return words.filter(word => others.includes(word)).length / Math.max(words.length, others.length)
}
