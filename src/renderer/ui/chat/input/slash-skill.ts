// A message names a skill that the agent is to use by a slash and its name.
import type { SkillSummary } from '../../../agent/instructions/skills'

const MOST_SUGGESTIONS = 8

/** What a text ends in that looks like the beginning of such a name. A slash within a word, as in a path, begins none. */
export function findSlashSkillQuery(text: string): { start: number; query: string } | undefined {
  const start = text.lastIndexOf('/')
  if (start < 0 || (start > 0 && !/\s/.test(text.charAt(start - 1)))) return undefined
  const query = text.slice(start + 1)
  return /\s/.test(query) ? undefined : { start, query }
}

/** Completes the name that the text ends in, or adds one. */
export function insertSlashSkill(text: string, name: string): string {
  const begun = findSlashSkillQuery(text)
  const before = begun ? text.slice(0, begun.start) : text
  const gap = before && !/\s$/.test(before) ? ' ' : ''
  return `${before}${gap}/${name} `
}

export function suggestSkills(skills: readonly SkillSummary[], query: string): SkillSummary[] {
  const wanted = query.toLowerCase()
  const fits = ({ name, description }: SkillSummary) => `${name}\n${description}`.toLowerCase().includes(wanted)
  return skills.filter(fits).slice(0, MOST_SUGGESTIONS)
}
