/*
 * Reads the enabled skills on mount, when the enabled names change and when a change of skills is
 * reported, and keeps the latest list in state.
 */
import { useEffect, useState } from 'react'
import type { SkillSummary } from '../../../../agent/instructions/skills'
import { getEnabledSkills, subscribeSkillsChanged } from '../../../../agent/skills/skills'
import { useSettingsStore } from '../../../../platform/settings/current-settings'

/** Undefined until they are found. */
export function useEnabledSkills(): SkillSummary[] | undefined {
  const enabledNames = useSettingsStore(settings => settings.skills.enabledSkillNames)
  const [skills, setSkills] = useState<SkillSummary[]>()
  useEffect(() => {
    // Keeps an answer that comes after unmounting, or for earlier names, from replacing the
    // current list.
    let isShown = true
    const read = async () => {
      const found = await getEnabledSkills(enabledNames)
      if (isShown) setSkills(found)
    }
    void read()
    const stop = subscribeSkillsChanged(read)
    return () => {
      isShown = false
      stop()
    }
  }, [enabledNames])
  return skills
}
