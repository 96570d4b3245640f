/*
 * Shows the skills of this machine and the ways to add more. One list from `useDiscoveredSkills`
 * feeds everything: the published part goes to translation, the part that is not built in goes to
 * the marketplace as installed. GitHub install, marketplace and retry button all get the same
 * `discover`, so each of them ends in a new search that replaces the list.
 */
import { Button, Loader, Switch } from '@mantine/core'
import { IconBrandGithub, IconPlus } from '@tabler/icons-react'
import { useCallback, useMemo, useState } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { LoadFailure } from '../controls/load-failure'
import { GitHubInstall } from './github/github-install'
import { SkillsSpotlight } from './marketplace/skills-spotlight'
import { SkillLists } from './skill-lists'
import { useDiscoveredSkills } from './use-discovered-skills'
import { useSkillTranslation } from './use-skill-translation'

/** What models can learn here: people switch skills on and off, add them and delete them. */
export function SkillsSettings() {
  const t = useTranslate()
  // `skills` stays undefined until a search has succeeded, which gives three views below: the
  // lists once there are any, a loader during the first search, and a retry if that failed. A
  // later search that fails leaves the old lists standing.
  const { skills, isDiscovering, discover } = useDiscoveredSkills()
  // Memoized because the translation effect depends on the identity of this array: a new one at
  // each render would start the translation over.
  const published = useMemo(() => skills?.filter(isPublished) ?? [], [skills])
  // Twenty skills go into one request, so 45 would come in batches of 20, 20 and 5, each shown as
  // it arrives.
  const { translations, isTranslating } = useSkillTranslation(published, 20)
  const [isMarketplaceOpen, setMarketplaceOpen] = useState(false)
  const [isGitHubShown, setGitHubShown] = useState(false)
  // Unlike `published`, this includes skills that people wrote themselves.
  const added = useMemo(() => skills?.filter(({ isBuiltin }) => !isBuiltin) ?? [], [skills])
  const openMarketplace = useCallback(() => setMarketplaceOpen(true), [])
  return (
    <div className="@container flex flex-col gap-5">
      <div className="flex flex-col gap-1">
        <h2 className="text-xl font-semibold">Skills</h2>
        <p className="text-tint-secondary">{t('Enabled skills will be available in Task mode.')}</p>
      </div>
      <div className="flex flex-wrap items-center gap-2">
        <Button leftSection={<IconPlus size={16} />} onClick={openMarketplace}>
          {t('Add Skills')}
        </Button>
        <Button
          variant="default"
          leftSection={<IconBrandGithub size={16} />}
          aria-expanded={isGitHubShown}
          onClick={() => setGitHubShown(!isGitHubShown)}
        >
          {t('Install from GitHub')}
        </Button>
        <TranslationSwitch isTranslating={isTranslating} />
      </div>
      {isGitHubShown && <GitHubInstall onInstalled={discover} />}
      {skills && <SkillLists {...{ skills, translations, isDiscovering, discover, openMarketplace }} />}
      {!skills && isDiscovering && <Loader className="self-center" />}
      {!skills && !isDiscovering && <LoadFailure onRetry={discover} />}
      <SkillsSpotlight
        opened={isMarketplaceOpen}
        onClose={() => setMarketplaceOpen(false)}
        installed={added}
        onInstalled={discover}
      />
    </div>
  )
}

/**
 * Decides what may go to an outside translator. A skill that is not built in and has no source, or
 * another one, counts as private and keeps its own words.
 */
const isPublished = ({ isBuiltin, source }: DiscoveredSkill) =>
  isBuiltin || source?.type === 'github' || source?.type === 'marketplace'

/** Of notices about failures, too. */
function TranslationSwitch({ isTranslating }: { isTranslating: boolean }) {
  const t = useTranslate()
  const isOn = useSettingsStore(settings => settings.skills.translationEnabled)
  // Spreads the current skill settings, so the enabled names and the rest survive the switch.
  const turn = (translationEnabled: boolean) =>
    rendererApplication.settings.updateSettings(({ skills }) => ({ skills: { ...skills, translationEnabled } }))
  return (
    <div className="ms-auto flex items-center gap-2">
      {isTranslating && <Loader size={16} />}
      <Switch label={t('Translate')} checked={isOn} onChange={event => turn(event.currentTarget.checked)} />
    </div>
  )
}
