// All skills of this machine: the program's own, those of its user, and those of other agents.
import { existsSync, readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import type { Repository } from '../../../shared/skills/github-repository'
import {
  type DetectedSkill,
  type DiscoveredSkill,
  isValidSkillName,
  type LoadedSkill,
  type MarketplaceSkillEntry,
  type SkillInstallResult,
  type SkillUpdateCheck,
} from '../../../shared/skills/skills'
import { getLogger } from '../../logging/logger'
import type { BuiltinSkills } from './builtin/builtin-skills'
import {
  discoverExternalAgentSkills,
  discoverSkills,
  listOwnFolders,
  normalizeClaudeSkillName,
} from './discover-skills'
import { checkForUpdates, deleteSkill } from './install/change-skills'
import { installSkillFromGitHub } from './install/install-from-github'
import { installSkillFromMarketplace } from './install/install-from-marketplace'
import { installSkillFromSandbox, type SandboxInstallRequest } from './install/install-from-sandbox'
import { detectSkillsInRepo } from './install/scan-repository'
import { parseSkillFile, SKILL_FILE } from './skill-file'
import { collectSkillFiles, MAX_SKILL_FILES } from './skill-files'
import type { SkillRoot } from './skill-root'

/** Of other agents on this machine. */
const CLAUDE_SKILLS = join(homedir(), '.claude', 'skills')
const AGENT_SKILLS = join(homedir(), '.agents', 'skills')
const log = getLogger('skills')

export class Skills {
  /** The folder of each skill by its name. */
  private folders: Map<string, string> | undefined

  constructor(
    private readonly builtin: BuiltinSkills,
    /** Of the user. */
    private readonly root: SkillRoot,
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
    const own = [...builtin, ...discoverSkills(this.root.path)]
    const claude = discoverExternalAgentSkills(CLAUDE_SKILLS, namesOf(own), 'claude-code')
    const known = [...own, ...claude]
    const agents = discoverExternalAgentSkills(AGENT_SKILLS, namesOf(known), 'agents')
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
    const skill = this.loadFrom(folder)
    if (skill) return skill
    await this.discover() // people may have moved or mended it
    const found = this.folders?.get(name)
    return found ? this.loadFrom(found) : null
  }

  private loadFrom(skillRoot: string): LoadedSkill | null {
    const skill = parseSkillFile(join(skillRoot, SKILL_FILE))
    if (!skill) return null
    const { files, truncated } = collectSkillFiles(skillRoot)
    if (truncated) log.warn(`The file list of ${skillRoot} was truncated to ${MAX_SKILL_FILES} entries`)
    return { ...skill, skillRoot, files, isBuiltin: dirname(skillRoot) === this.builtin.path }
  }

  /** Of these names, those that no folder bears. A place that can't be looked at may hold them all. */
  findGone(names: readonly string[]): string[] {
    const places = [
      listFolderNames(this.builtin.path),
      listFolderNames(this.root.path),
      ...[CLAUDE_SKILLS, AGENT_SKILLS].map(place =>
        listFolderNames(place)?.map(name => normalizeClaudeSkillName('', name)),
      ),
    ]
    const there = places.flatMap(folders => folders ?? [''])
    return there.includes('') ? [] : names.filter(name => !there.includes(name))
  }

  /** Skills have changed. */
  forget(): void {
    this.folders = undefined
  }

  scanRepo(repository: Repository): Promise<DetectedSkill[]> {
    return detectSkillsInRepo(repository)
  }

  install({ skillPath, ...repository }: Repository & { skillPath: string }): Promise<SkillInstallResult> {
    return this.change(installSkillFromGitHub(this.root, repository, skillPath))
  }

  installMarketplaceSkill(entry: MarketplaceSkillEntry): Promise<SkillInstallResult> {
    return this.change(installSkillFromMarketplace(this.root, entry))
  }

  installFromSandbox(request: SandboxInstallRequest): Promise<SkillInstallResult> {
    return this.change(installSkillFromSandbox(this.root, request))
  }

  delete(name: string) {
    return this.change(deleteSkill(this.root, name))
  }

  checkForUpdate(name: string): Promise<SkillUpdateCheck> {
    return checkForUpdates(this.root, name)
  }

  private async change<Result extends { success: boolean }>(work: Promise<Result>): Promise<Result> {
    const result = await work
    if (result.success) this.forget()
    return result
  }
}

/** Undefined when the place can't be looked at. */
function listFolderNames(root: string): string[] | undefined {
  try {
    return existsSync(root) ? readdirSync(root) : []
  } catch {
    return undefined
  }
}

const namesOf = (skills: readonly DiscoveredSkill[]) => new Set(skills.map(({ name }) => name))
