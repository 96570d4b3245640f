import { Button, Loader } from '@mantine/core'
import { IconBrandGithub, IconPlus } from '@tabler/icons-react'
import { useCallback, useMemo, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { LoadFailure } from '../controls/load-failure'
import { GitHubInstall } from './github/github-install'
import { SkillsSpotlight } from './marketplace/skills-spotlight'
import { SkillLists } from './skill-lists'
import { useDiscoveredSkills } from './use-discovered-skills'

/** What models can learn here: people switch skills on and off, add them and delete them. */
export function SkillsSettings() {
  const t = useTranslate()
  const { skills, isDiscovering, discover } = useDiscoveredSkills()
  const [isMarketplaceOpen, setMarketplaceOpen] = useState(false)
  const [isGitHubShown, setGitHubShown] = useState(false)
  const added = useMemo(() => skills?.filter(({ isBuiltin }) => !isBuiltin) ?? [], [skills])
  const openMarketplace = useCallback(() => setMarketplaceOpen(true), [])
  return (
    <div className="@container flex flex-col gap-5">
      <div className="flex flex-col gap-1">
        <h2 className="text-xl font-semibold">Skills</h2>
        <p className="text-tint-secondary">{t('Enabled skills will be available in Task mode.')}</p>
      </div>
      <div className="flex flex-wrap gap-2">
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
      </div>
      {isGitHubShown && <GitHubInstall onInstalled={discover} />}
      {skills && <SkillLists {...{ skills, isDiscovering, discover, openMarketplace }} />}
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
