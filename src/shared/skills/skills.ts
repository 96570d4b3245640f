// A skill is a folder whose SKILL.md tells a model how to do something, with files that it may need for that.
import { z } from 'zod'

/** It names the folder, the switch in the settings, and what a model loads. */
export const isValidSkillName = (name: string) => /^[a-z0-9-]{1,64}$/.test(name)

export interface SkillMetadata {
  name: string
  /** By this a model chooses it. */
  description: string
  license?: string
  /** What the skill needs to work. */
  compatibility?: string
  metadata?: Record<string, string>
  allowedTools?: string[]
}

/** Where a skill came from. Installed ones keep it in their "source.json". */
export const SkillSourceSchema = z.object({
  /** "chat" was installed by a model; the last two belong to other agents on this machine. */
  type: z.enum(['github', 'marketplace', 'chat', 'builtin', 'claude-code', 'agents']),
  /** As "owner/repo", or what a model wrote. */
  repo: z.string().optional(),
  /** Its folder in the repository, or on this machine with all links followed. */
  skillPath: z.string().optional(),
  /** Git's id of the folder when it was installed. */
  treeSha: z.string().optional(),
  /** The newest commit at that time, where the folder's id wasn't known. */
  commitHash: z.string().optional(),
  installedAt: z.string().optional(),
})
export type SkillSource = z.infer<typeof SkillSourceSchema>

export interface DiscoveredSkill extends SkillMetadata {
  path: string
  isBuiltin: boolean
  source?: SkillSource
}

export interface LoadedSkill {
  /** The instructions. */
  body: string
  metadata: SkillMetadata
  skillRoot: string
  /** Relative to it. */
  files: string[]
  /** It came with the program. */
  isBuiltin: boolean
}

/** A skill that a repository has. */
export interface DetectedSkill {
  name: string
  /** Its folder; "" is the repository itself. */
  path: string
  description?: string
}

export interface SkillInstallResult {
  success: boolean
  skillName: string
  error?: string
  /** Nothing was installed yet: people have to read this first. */
  toAllow?: string
}

export const MarketplaceSkillEntrySchema = z.object({
  id: z.string(),
  skillId: z.string(),
  name: z.string(),
  /** An address on GitHub, or "owner/repo". */
  source: z.string(),
})
export type MarketplaceSkillEntry = z.infer<typeof MarketplaceSkillEntrySchema>

export interface SkillUpdateCheck {
  hasUpdate: boolean
  currentHash?: string
  latestHash?: string
  error?: string
}
