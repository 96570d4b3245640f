import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { SKILL_FILE } from './skill-file'
import { SOURCE_FILE } from './skill-root'

/** More would flood the model that loads the skill. */
export const MAX_SKILL_FILES = 200
const SKILL_FILE_SUBDIRS = ['references', 'scripts', 'assets']

export interface SkillFiles {
  /** Relative to the skill, with "/" on every system. */
  files: string[]
  /** There is more than the list holds. */
  truncated: boolean
}

/** What a skill brings along: files beside its SKILL.md, and all in its usual folders. Links are left out. */
export function collectSkillFiles(skillFolder: string): SkillFiles {
  const files: string[] = []
  let truncated = false
  const walk = (folder: string): void => {
    for (const entry of readdirSync(join(skillFolder, folder), { withFileTypes: true })) {
      const path = folder ? `${folder}/${entry.name}` : entry.name
      if (entry.isDirectory() && (folder || SKILL_FILE_SUBDIRS.includes(path))) walk(path)
      else if (entry.isFile() && path !== SKILL_FILE && path !== SOURCE_FILE) {
        truncated = files.length === MAX_SKILL_FILES
        if (!truncated) files.push(path)
      }
      if (truncated) return
    }
  }
  walk('')
  return { files: files.sort(), truncated }
}
