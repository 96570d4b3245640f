// Which of the skills on offer are here already. The marketplace, the repository and the installed skill may each use
// another name for the same one.
import { uniq, uniqBy } from 'es-toolkit'
import { parseGitHubUrl } from '../../../../../shared/skills/github-repository'
import type { DiscoveredSkill, MarketplaceSkillEntry } from '../../../../../shared/skills/skills'
import type { MarketplaceSkill } from '../../../../agent/skills/search-marketplace'

/** A popular skill, or one that a search has found. */
export interface SkillEntry extends MarketplaceSkill {
  /** Its page on the marketplace, whose address ends with a name of the skill. */
  homepage?: string
}

export const getEntryUniqueKey = ({ id, source, name }: SkillEntry) => id || `${source}/${name}`

/** Of each skill the first entry. */
export function withoutRepetitions(results: readonly MarketplaceSkill[]): MarketplaceSkill[] {
  return uniqBy(results, ({ id, source, skillId, name }) => id || `${source}/${skillId || name}`)
}

const getLastPathSegment = (text = '') => text.split('/').findLast(Boolean) ?? ''

/** By which the marketplace calls it. */
export function getPrimarySkillKey({ skillId, homepage, id, name }: SkillEntry): string {
  return skillId || getLastPathSegment(homepage) || getLastPathSegment(id) || name
}

function getSkillNameCandidates({ name, skillId = '', homepage, id }: SkillEntry): string[] {
  const names = [name, skillId, getLastPathSegment(homepage), getLastPathSegment(id)]
  return uniq(names.map(candidate => candidate.trim()).filter(Boolean))
}

/** The same for every way to write a repository. */
function normalizeSkillSource(source = ''): string {
  const repository = parseGitHubUrl(source)
  const text = repository ? `${repository.owner}/${repository.repo}` : source.trim().replace(/\/+$/, '')
  return text.toLowerCase()
}

export type EntryState = 'new' | 'installed' | { replaces: DiscoveredSkill }

/** An installed skill of the same name that came from elsewhere would be replaced. */
export function compareWithInstalled(entry: SkillEntry, installed: readonly DiscoveredSkill[]): EntryState {
  const names = getSkillNameCandidates(entry)
  const source = normalizeSkillSource(entry.source)
  const alike = installed.filter(({ name }) => names.includes(name))
  const [first] = alike
  if (!first) return 'new'
  return alike.some(skill => normalizeSkillSource(skill.source?.repo) === source) ? 'installed' : { replaces: first }
}

export function toInstallRequest(entry: SkillEntry): MarketplaceSkillEntry {
  const { id = `${entry.source}/${entry.name}`, name, source } = entry
  return { id, skillId: getPrimarySkillKey(entry), name, source }
}
