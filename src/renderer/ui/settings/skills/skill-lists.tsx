import { ActionIcon, Badge, Button, CloseButton, TextInput } from '@mantine/core'
import { IconFolderOpen, IconRefresh, IconSearch } from '@tabler/icons-react'
import { groupBy } from 'es-toolkit'
import { type ReactNode, useCallback, useDeferredValue, useId, useMemo, useState } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { containsText } from '../../../core/format/contains-text'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { AppTooltip } from '../../render/components/app-tooltip'
import { turnSkill } from './enabled-skills'
import { getInstalledSkillActions } from './installed-skill-actions'
import { SkillCard } from './skill-card'

const log = getLogger('skills')

interface SkillListsProps {
  skills: readonly DiscoveredSkill[]
  isDiscovering: boolean
  discover: () => void
  openMarketplace: () => void
}

/** The skills by where they come from, and a search through all of them. */
export function SkillLists({ skills, isDiscovering, discover, openMarketplace }: SkillListsProps) {
  const t = useTranslate()
  const [search, setSearch] = useState('')
  // With hundreds of cards the letter must not wait for them.
  const appliedSearch = useDeferredValue(search)
  const groups = useMemo(() => {
    const found = skills.filter(({ name, description, source }) =>
      containsText(appliedSearch, [name, description, source?.repo]),
    )
    return groupBy(found, getOrigin)
  }, [skills, appliedSearch])
  const { builtin = [], installed = [], 'claude-code': claude = [], agents = [] } = groups
  const getActions = useCallback((skill: DiscoveredSkill) => getInstalledSkillActions(skill, discover), [discover])
  return (
    <>
      {skills.length > 0 && (
        <TextInput
          leftSection={<IconSearch size={16} />}
          aria-label={t('Search skills...')}
          placeholder={t('Search skills...')}
          value={search}
          onChange={event => setSearch(event.currentTarget.value)}
          rightSection={search && <CloseButton size="sm" aria-label={t('Clear')} onClick={() => setSearch('')} />}
        />
      )}
      {builtin.length > 0 && (
        <Section title={t('Built-in Skills')} count={builtin.length}>
          <Cards skills={builtin} />
        </Section>
      )}
      <Section
        title={t('Installed Skills')}
        count={installed.length}
        controls={
          <>
            <AppTooltip label={t('Open Skills Folder')}>
              <ActionIcon aria-label={t('Open Skills Folder')} onClick={openSkillsFolder}>
                <IconFolderOpen size={18} />
              </ActionIcon>
            </AppTooltip>
            <AppTooltip label={t('Refresh')}>
              <ActionIcon aria-label={t('Refresh')} loading={isDiscovering} onClick={discover}>
                <IconRefresh size={18} />
              </ActionIcon>
            </AppTooltip>
          </>
        }
      >
        {installed.length > 0 ? (
          <Cards skills={installed} getActions={getActions} />
        ) : appliedSearch.trim() ? (
          <p className="py-4 text-center text-tint-tertiary">
            {t('No skills match "{{query}}"', { query: appliedSearch.trim() })}
          </p>
        ) : (
          <EmptyState openMarketplace={openMarketplace} />
        )}
      </Section>
      {claude.length > 0 && (
        <Section title={t('Claude Code Skills')} folder="~/.claude/skills" count={claude.length}>
          <Cards skills={claude} />
        </Section>
      )}
      {agents.length > 0 && (
        <Section title={t('Local Agent Skills')} folder="~/.agents/skills" count={agents.length}>
          <Cards skills={agents} />
        </Section>
      )}
    </>
  )
}

function getOrigin({ isBuiltin, source }: DiscoveredSkill) {
  if (isBuiltin) return 'builtin'
  return source?.type === 'claude-code' || source?.type === 'agents' ? source.type : 'installed'
}

async function openSkillsFolder() {
  const { success, error } = await platform.openSkillsDirectory()
  if (!success) log.error('Failed to open skills directory:', error)
}

interface SectionProps {
  title: string
  /** From which other programs have them, too. */
  folder?: string
  count: number
  controls?: ReactNode
  children: ReactNode
}

function Section({ title, folder, count, controls, children }: SectionProps) {
  const titleId = useId()
  return (
    <section aria-labelledby={titleId} className="flex flex-col gap-3">
      <div className="flex min-h-7 flex-wrap items-center gap-2">
        <h3 id={titleId} className="font-semibold">
          {title}
        </h3>
        {folder && <code className="text-xs text-tint-tertiary">{folder}</code>}
        <Badge color="parlane-secondary">{count}</Badge>
        {controls && <div className="ms-auto flex gap-1">{controls}</div>}
      </div>
      {children}
    </section>
  )
}

interface CardsProps {
  skills: readonly DiscoveredSkill[]
  getActions?: Parameters<typeof SkillCard>[0]['getActions']
}

function Cards({ skills, getActions }: CardsProps) {
  const enabled = new Set(useSettingsStore(settings => settings.skills.enabledSkillNames))
  return (
    <ul className="grid gap-3 @[450px]:grid-cols-2 @[800px]:grid-cols-3 @[1200px]:grid-cols-4">
      {skills.map(skill => (
        <SkillCard
          key={skill.path}
          skill={skill}
          isEnabled={enabled.has(skill.name)}
          onSwitch={turnSkill}
          getActions={getActions}
        />
      ))}
    </ul>
  )
}

function EmptyState({ openMarketplace }: { openMarketplace: () => void }) {
  const t = useTranslate()
  return (
    <div className="flex flex-col items-center gap-3 rounded-lg border border-dashed border-line-button p-6 text-center">
      <p className="font-medium">{t('No custom skills yet')}</p>
      <p className="text-tint-secondary">{t('Add skills from the marketplace or install from a GitHub repository.')}</p>
      <div className="flex flex-wrap justify-center gap-2">
        <Button onClick={openMarketplace}>{t('Browse Skills')}</Button>
        <Button variant="default" onClick={openSkillsFolder}>
          {t('Open Skills Folder')}
        </Button>
      </div>
    </div>
  )
}
