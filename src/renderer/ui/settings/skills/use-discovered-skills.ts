import { partition } from 'es-toolkit'
import { startTransition, useCallback, useEffect, useRef, useState } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { notifySkillsChanged } from '../../../agent/skills/skills'
import { settleSkills } from '../../../core/settings/skill-settings'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'

const log = getLogger('skills')

/**
 * All skills of this machine, looked for when the page opens and whenever it is asked. Those that are on come first, and
 * stay where they are when people switch one off.
 */
export function useDiscoveredSkills() {
  const [skills, setSkills] = useState<readonly DiscoveredSkill[]>()
  const [isDiscovering, setDiscovering] = useState(true)
  const newest = useRef(0)

  const discover = useCallback(async () => {
    newest.current++
    const number = newest.current
    // An older one may not know yet what was installed meanwhile, and would switch it off.
    const isOutdated = () => number !== newest.current
    setDiscovering(true)
    try {
      const found = await platform.discoverSkills()
      const gone = await platform.findGoneSkills(getSkillSettings().enabledSkillNames)
      if (isOutdated()) return
      const { enabledSkillNames: enabled } = settle(found, gone)
      // Hundreds take a while to draw.
      startTransition(() => {
        setSkills(partition(found, ({ name }) => enabled.includes(name)).flat())
        setDiscovering(false)
      })
      notifySkillsChanged()
    } catch (error) {
      log.error('Failed to discover skills:', error)
      if (!isOutdated()) setDiscovering(false)
    }
  }, [])
  useEffect(() => void discover(), [discover])
  return { skills, isDiscovering, discover }
}

const getSkillSettings = () => rendererApplication.settings.getSettings().skills

/** Writes only what has changed. */
function settle(found: readonly DiscoveredSkill[], gone: readonly string[]) {
  const skills = settleSkills(getSkillSettings(), found, gone)
  if (skills !== getSkillSettings())
    rendererApplication.settings.updateSettings(current => ({ skills: settleSkills(current.skills, found, gone) }))
  return skills
}
