/*
 * Takes a choice in the marketplace to an installed skill that is switched on. Choosing an entry
 * first claims its key, then asks whenever a skill of that name would be replaced, and only then
 * installs. The installing step reports its outcome as a toast and returns whether it worked,
 * which decides if the caller's callback runs. Running work is recorded twice: in a ref for the
 * guard and in state for the display.
 */
import { useCallback, useRef, useState } from 'react'
import type { DiscoveredSkill } from '../../../../../shared/skills/skills'
import { skillsController } from '../../../../agent/skills/skills'
import { translate } from '../../../../locales/translate'
import { getLogger } from '../../../../platform/logging/logger'
import { toastActions } from '../../../../platform/ui-state/toasts'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import { toastError } from '../../../render/error-notices/toast-error'
import { turnSkill } from '../enabled-skills'
import { type EntryState, getEntryUniqueKey, getPrimarySkillKey, type SkillEntry, toInstallRequest } from './entries'

const log = getLogger('skills')

/** Installs skills and switches them on, several at a time if people like, but none twice at once. */
export function useMarketplaceInstall(onInstalled: () => void) {
  const [installing, setInstalling] = useState<readonly string[]>([])
  /** Holds what people are still asked about, too. */
  const chosen = useRef(new Set<string>())

  const choose = useCallback(
    async (entry: SkillEntry, state: EntryState) => {
      const key = getEntryUniqueKey(entry)
      // Two clicks can come before the next render, and both would then read the same old state.
      // The ref already has the key at the second click.
      if (state === 'installed' || chosen.current.has(key)) return
      chosen.current.add(key)
      try {
        if (state !== 'new' && !(await confirmReplacing(entry, state.replaces))) return
        // Comes after the answer, so an entry whose question is declined is not shown as
        // installing.
        setInstalling(keys => [...keys, key])
        if (await install(entry)) onInstalled()
      } finally {
        // Also runs after a refusal or a throw. Without it the key would stay and block this entry
        // for good.
        chosen.current.delete(key)
        setInstalling(keys => keys.filter(other => other !== key))
      }
    },
    [onInstalled],
  )
  return { installing, choose }
}

async function confirmReplacing(entry: SkillEntry, { name: ownName, source }: DiscoveredSkill) {
  const newSource = entry.source
  // A skill without a source counts as people's own, so past this check source is set and its repo
  // can be read.
  const isOwn = !source || source.type === 'claude-code' || source.type === 'agents'
  const message = isOwn
    ? translate('Your own skill "{{name}}" is kept, but the one from {{newSource}} will be used in its place.', {
        name: ownName,
        newSource,
      })
    : translate(
        'Skill "{{name}}" is already installed from {{existingSource}}. Replace with the version from {{newSource}}?',
        { name: getPrimarySkillKey(entry), existingSource: source.repo ?? translate('unknown source'), newSource },
      )
  return (await openDialog('confirm', { message })) !== false
}

async function install(entry: SkillEntry): Promise<boolean> {
  try {
    // A failure comes as a result or as a throw, and both end in a toast and false.
    const { success, skillName, error } = await skillsController.installMarketplaceSkill(toInstallRequest(entry))
    if (success) {
      turnSkill(skillName, true)
      toastActions.add(translate('Installed "{{name}}"', { name: skillName }))
    } else toastError(error, reason => reason ?? translate('Installation failed'))
    return success
  } catch (error) {
    log.error(`The skill "${entry.name}" could not be installed:`, error)
    toastActions.add(translate('Installation failed'))
    return false
  }
}
