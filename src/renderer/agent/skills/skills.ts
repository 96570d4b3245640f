// What the page knows of the skills of this machine.
import type { SandboxSkill } from '../../../shared/channels/skills-channels'
import type { MarketplaceSkillEntry } from '../../../shared/skills/skills'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import type { SkillSummary } from '../instructions/skills'

const log = getLogger('skills')

const SKILLS_CACHE_TTL = 30_000

const skillsChangeListeners = new Set<() => void>()

/** Runs whenever skills have come, gone or changed. Gives the way to stop it. */
export function subscribeSkillsChanged(listener: () => void): () => void {
  const run = () => listener()
  skillsChangeListeners.add(run)
  return () => void skillsChangeListeners.delete(run)
}

export function notifySkillsChanged(): void {
  for (const run of skillsChangeListeners) run()
}

platform.onSkillsBuiltinUpdated(notifySkillsChanged)

/** Whatever changes skills goes through here, so that everybody learns of it. */
export const skillsController = {
  installSkill: (owner: string, repo: string, skillPath: string) =>
    announce(platform.installSkill({ owner, repo, skillPath })),
  installMarketplaceSkill: (skill: MarketplaceSkillEntry) => announce(platform.installMarketplaceSkill(skill)),
  installFromSandbox: (skill: SandboxSkill) => announce(platform.installSkillFromSandbox(skill)),
  deleteSkill: (name: string) => announce(platform.deleteSkill(name)),
  async syncBuiltinSkills(language?: string): Promise<{ changed: boolean }> {
    const reply = await platform.syncBuiltinSkills(language)
    if (reply.changed) notifySkillsChanged()
    return reply
  },
}

async function announce<Result extends { success: boolean }>(work: Promise<Result>): Promise<Result> {
  const result = await work
  if (result.success) notifySkillsChanged()
  return result
}

let discovered: { skills: Promise<SkillSummary[]>; at: number } | undefined
subscribeSkillsChanged(() => {
  discovered = undefined
})

/** Each name once: a skill of the user stands in the place of a built-in one with its name, as it is the one that loads. */
export function getDiscoveredSkills(): Promise<SkillSummary[]> {
  if (!discovered || Date.now() - discovered.at >= SKILLS_CACHE_TTL) {
    const asked = { skills: discoverSkills(), at: Date.now() }
    discovered = asked
    asked.skills.catch(() => {
      if (discovered === asked) discovered = undefined
    })
  }
  return discovered.skills
}

/** Those that the user has switched on. */
export async function getEnabledSkills(enabledNames: readonly string[]): Promise<SkillSummary[]> {
  const skills = await getDiscoveredSkills().catch(error => {
    log.error('Skills could not be listed, and the model hears of none:', error)
    return []
  })
  return skills.filter(({ name }) => enabledNames.includes(name))
}

async function discoverSkills(): Promise<SkillSummary[]> {
  const skills = await platform.discoverSkills()
  return [
    ...new Map(skills.map(({ name, description, isBuiltin }) => [name, { name, description, isBuiltin }])).values(),
  ]
}
