import { difference, isEqual, uniq, without } from 'es-toolkit'
import { DEFAULT_ENABLED_BUILTIN_SKILL_NAMES, type SkillSettings } from '../../../shared/settings/settings'
import type { DiscoveredSkill } from '../../../shared/skills/skills'

export function switchSkill(skills: SkillSettings, name: string, isOn: boolean): SkillSettings {
  const { enabledSkillNames: names } = skills
  return { ...skills, enabledSkillNames: isOn ? uniq([...names, name]) : without(names, name) }
}

/**
 * What the skills of this machine change: names that are gone leave, and a built-in skill that is on by default is
 * switched on the first time it is there, never again. The same record when nothing changes.
 */
export function settleSkills(
  skills: SkillSettings,
  found: readonly Pick<DiscoveredSkill, 'name' | 'isBuiltin'>[],
  gone: readonly string[],
): SkillSettings {
  const { enabledSkillNames, appliedDefaultBuiltinSkillNames, builtinDefaultsInitialized } = skills
  const known: readonly string[] = DEFAULT_ENABLED_BUILTIN_SKILL_NAMES
  const defaults = found.filter(({ name, isBuiltin }) => isBuiltin && known.includes(name)).map(({ name }) => name)
  const added = builtinDefaultsInitialized ? difference(defaults, appliedDefaultBuiltinSkillNames) : defaults
  const settled: SkillSettings = {
    ...skills,
    enabledSkillNames: difference(uniq([...enabledSkillNames, ...added]), gone),
    appliedDefaultBuiltinSkillNames: uniq([...appliedDefaultBuiltinSkillNames, ...defaults]),
    builtinDefaultsInitialized: true,
  }
  return isEqual(settled, skills) ? skills : settled
}
