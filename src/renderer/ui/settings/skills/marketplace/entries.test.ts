/*
 * Checks how a skill on offer is matched with an installed one, and what is asked for when it is
 * to be installed. Most cases use entries of the real popular list, so they depend on the names
 * and sources there.
 */
import { expect, test } from 'vitest'
import type { DiscoveredSkill } from '../../../../../shared/skills/skills'
import { SKILLS_POPULAR } from '../../../../content/popular-skills'
import { compareWithInstalled, type SkillEntry, toInstallRequest } from './entries'

/**
 * Without a repo the skill has no source, like one made by hand. Path and description may stay
 * empty, as the comparison reads only name and source.
 */
const installed = (name: string, repo?: string): DiscoveredSkill => ({
  name,
  description: '',
  path: '',
  isBuiltin: false,
  source: repo === undefined ? undefined : { type: 'github', repo },
})
/**
 * Throws with the name that is missing, so a changed list doesn't look like a wrong comparison.
 */
const findPopular = (wanted: string): SkillEntry => {
  const entry = SKILLS_POPULAR.find(({ name }) => name === wanted)
  if (!entry) throw new Error(wanted)
  return entry
}

// The first case writes its repository with capitals, '.git' and a slash at the end, which must
// make no difference. In the last, 'Tides & co' is no installed name, but 'tides' at the end of
// the id is, and both ways to write ann/tools come out the same.
test.each<[string, SkillEntry, DiscoveredSkill, state: unknown]>([
  [
    'from the same repository',
    findPopular('pdf'),
    installed('pdf', 'https://GitHub.com/Anthropics/skills.git/'),
    'installed',
  ],
  [
    'by a name of the marketplace',
    findPopular('database-optimization'),
    installed('sql-optimization-patterns', findPopular('database-optimization').source),
    'installed',
  ],
  ['from another repository', findPopular('pdf'), installed('pdf', 'ann/tools'), 'conflict'],
  ['made by hand', findPopular('pdf'), installed('pdf'), 'conflict'],
  ['of another name', findPopular('pdf'), installed('word', 'anthropics/skills'), 'new'],
  [
    'by the end of its id',
    { id: 'ann/tools/tides', name: 'Tides & co', source: 'git@github.com:ann/tools.git' },
    installed('tides', 'ann/tools/'),
    'installed',
  ],
])('an installed skill %s', (_, entry, skill, state) => {
  // A conflict names the skill that would be replaced. The rows say only 'conflict', and the
  // object is built here from the skill of that row.
  expect(compareWithInstalled(entry, [skill])).toEqual(state === 'conflict' ? { replaces: skill } : state)
})

// The id is made of source and name, while skillId may differ from the name, as the first two rows
// show.
test.each([
  ['vercel-react-best-practices', 'react-best-practices'],
  ['api-design', 'api-design-principles'],
  ['pdf', 'pdf'],
])('the popular "%s" is asked for as "%s"', (name, skillId) => {
  const { source } = findPopular(name)
  expect(toInstallRequest(findPopular(name))).toEqual({ id: `${source}/${name}`, skillId, name, source })
})
