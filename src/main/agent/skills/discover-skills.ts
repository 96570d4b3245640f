// Finds the skills in a folder. One that can't be read is left out and hides no other.
import { existsSync, mkdirSync, readdirSync, realpathSync, statSync } from 'node:fs'
import { join } from 'node:path'
import {
  type DiscoveredSkill,
  isValidSkillName,
  type SkillSource,
  SkillSourceSchema,
} from '../../../shared/skills/skills'
import { getLogger } from '../../logging/logger'
import { parseSkillFile, readSmallFile, SKILL_FILE } from './skill-file'
import { SOURCE_FILE } from './skill-root'

const log = getLogger('skills:discovery')

/** Those that people wrote or installed. The folder's name is the skill's. */
export function discoverSkills(root: string): DiscoveredSkill[] {
  if (!existsSync(root)) {
    mkdirSync(root, { recursive: true, mode: 0o700 })
    log.info('Created skills directory:', root)
  }
  return listOwnFolders(root).flatMap(name => {
    const path = join(root, name)
    const skill = parseSkillFile(join(path, SKILL_FILE), name)
    return skill ? [{ ...skill.metadata, path, isBuiltin: false, source: readSkillSource(path) }] : []
  })
}

/** Those that may hold a skill, without what only a link leads to. */
export function listOwnFolders(root: string): string[] {
  try {
    const entries = readdirSync(root, { withFileTypes: true })
    return entries.filter(entry => entry.isDirectory() && !entry.name.startsWith('.')).map(({ name }) => name)
  } catch (error) {
    log.error(`Failed to scan skills directory: ${root}`, error)
    return []
  }
}

/** Undefined when there is none, or none that can be read. */
export function readSkillSource(folder: string): SkillSource | undefined {
  const path = join(folder, SOURCE_FILE)
  try {
    const text = readSmallFile(path)
    return text === null ? undefined : SkillSourceSchema.parse(JSON.parse(text))
  } catch (error) {
    log.warn(`Failed to read ${path}:`, error)
    return undefined
  }
}

/** Skills of other agents, who link and name them as they like. Those whose names are taken are left out. */
export function discoverExternalAgentSkills(
  root: string,
  takenNames: ReadonlySet<string>,
  type: 'claude-code' | 'agents',
): DiscoveredSkill[] {
  const found = new Map<string, DiscoveredSkill>()
  const seen = new Set<string>()
  for (const entry of listExternalFolders(root)) {
    const path = join(root, entry)
    const skillPath = resolveFolder(path)
    if (skillPath === null || seen.has(skillPath)) continue
    seen.add(skillPath)
    const skill = parseSkillFile(join(path, SKILL_FILE))
    if (!skill) continue
    const name = normalizeClaudeSkillName(skill.metadata.name, entry)
    if (!name) log.warn(`Agent skill name could not be normalized: ${entry}`)
    else if (!takenNames.has(name) && !found.has(name))
      found.set(name, { ...skill.metadata, name, path, isBuiltin: false, source: { type, skillPath } })
  }
  return [...found.values()]
}

function listExternalFolders(root: string): string[] {
  try {
    return existsSync(root) ? readdirSync(root) : []
  } catch (error) {
    log.error(`Failed to scan agent skills directory: ${root}`, error)
    return []
  }
}

/** Where a folder lies with all links followed; null for anything else. */
function resolveFolder(path: string): string | null {
  try {
    return statSync(path).isDirectory() ? realpathSync(path) : null
  } catch {
    return null // A link that leads nowhere.
  }
}

/** The folder's name as ours would be written, or else the skill's own; "" when neither can be. */
export function normalizeClaudeSkillName(ownName: string, folderName: string): string {
  return [folderName, ownName].map(toSkillName).find(isValidSkillName) ?? ''
}

const toSkillName = (text: string) =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, '-')
    .replace(/-+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 64)
