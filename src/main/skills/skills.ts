// All skills of this machine: the program's own, those of its user, and those of other agents.
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { type DiscoveredSkill, isValidSkillName, type LoadedSkill } from '../../shared/skills/skills'
import { getLogger } from '../logging/logger'
import type { BuiltinSkills } from './builtin/builtin-skills'
import { discoverExternalAgentSkills, discoverSkills, listOwnFolders } from './discover-skills'
import { parseSkillFile, SKILL_FILE } from './skill-file'
import { collectSkillFiles, MAX_SKILL_FILES } from './skill-files'

const log = getLogger('skills')

export class Skills {
  /** The folder of each skill by its name. */
  private folders: Map<string, string> | undefined

  constructor(
    private readonly builtin: BuiltinSkills,
    /** Of the user. */
    private readonly root: string,
  ) {}

  /** A skill of the user may have the name of a built-in one: both are listed, and the user's is loaded. */
  async discover(): Promise<DiscoveredSkill[]> {
    await this.builtin.ensureBuiltinSeeded()
    const { skills: manifest } = await this.builtin.readManifest()
    // From here on at once, so that the folders are those of this moment.
    const builtin = listOwnFolders(this.builtin.path).flatMap((name): DiscoveredSkill[] => {
      const path = join(this.builtin.path, name)
      const skill = parseSkillFile(join(path, SKILL_FILE), name)
      const updatedAt = manifest[name]?.updatedAt
      const installedAt = updatedAt === undefined ? undefined : new Date(updatedAt).toISOString()
      return skill ? [{ ...skill.metadata, path, isBuiltin: true, source: { type: 'builtin', installedAt } }] : []
    })
    const own = [...builtin, ...discoverSkills(this.root)]
    const claude = discoverExternalAgentSkills(join(homedir(), '.claude', 'skills'), namesOf(own), 'claude-code')
    const known = [...own, ...claude]
    const agents = discoverExternalAgentSkills(join(homedir(), '.agents', 'skills'), namesOf(known), 'agents')
    const skills = [...known, ...agents]
    this.folders = new Map(skills.map(({ name, path }) => [name, path]))
    return skills
  }

  /** Null when there is no such skill, or none that can be read. */
  async load(name: string): Promise<LoadedSkill | null> {
    if (!isValidSkillName(name)) return null
    if (!this.folders) await this.discover()
    const folder = this.folders?.get(name)
    if (!folder) return null
    const skill = loadFrom(folder)
    if (skill) return skill
    await this.discover() // people may have moved or mended it
    const found = this.folders?.get(name)
    return found ? loadFrom(found) : null
  }

  /** Whatever changes a skill calls this. */
  forget(): void {
    this.folders = undefined
  }
}

const namesOf = (skills: readonly DiscoveredSkill[]) => new Set(skills.map(({ name }) => name))

function loadFrom(skillRoot: string): LoadedSkill | null {
  const path = join(skillRoot, SKILL_FILE)
  const skill = existsSync(path) ? parseSkillFile(path) : null
  if (!skill) return null
  const { files, truncated } = collectSkillFiles(skillRoot)
  if (truncated) log.warn(`The file list of ${skillRoot} was truncated to ${MAX_SKILL_FILES} entries`)
  return { ...skill, skillRoot, files }
}
