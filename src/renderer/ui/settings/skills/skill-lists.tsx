/*
 * Sorts the discovered skills into groups by origin and shows each group as a grid of cards, with
 * one search field above them all. The typed text reaches the groups as a deferred value, so the
 * field answers at once and the cards follow. The test for a match is built once for all groups,
 * and each group hides what fails it. Which skills are on comes from the settings store, while the
 * skills themselves come from the caller and change only when it passes new ones.
 */
import { ActionIcon, Badge, Button, CloseButton, TextInput } from '@mantine/core'
import { IconFolderOpen, IconRefresh, IconSearch } from '@tabler/icons-react'
import { groupBy } from 'es-toolkit'
import { memo, type ReactNode, useCallback, useDeferredValue, useId, useState } from 'react'
import type { DiscoveredSkill } from '../../../../shared/skills/skills'
import { containsText } from '../../../core/format/contains-text'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import type { ActionMenuItem } from '../../render/components/action-menu/action-menu-items'
import { AppTooltip } from '../../render/components/app-tooltip'
import { turnSkill } from './enabled-skills'
import { getInstalledSkillActions } from './installed-skill-actions'
import { SkillCard } from './skill-card'
import type { SkillTranslations } from './use-skill-translation'

const log = getLogger('skills')

interface SkillListsProps {
  skills: readonly DiscoveredSkill[]
  translations: SkillTranslations
  isDiscovering: boolean
  discover: () => void
  openMarketplace: () => void
}

/** The skills by where they come from, and a search through all of them. */
export function SkillLists({ skills, ...others }: SkillListsProps) {
  const t = useTranslate()
  // Keeps the text with its spaces. It is trimmed only on the way to the lists, so " pdf "
  // searches for "pdf" while the field stays as typed.
  const [search, setSearch] = useState('')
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
      {/* With hundreds of cards the letter must not wait for them. */}
      <Lists skills={skills} search={useDeferredValue(search.trim())} {...others} />
    </>
  )
}

/**
 * memo is what makes the deferred search pay. After a key press the first render still passes the
 * old search, so all props are equal and the lists are skipped; the new search follows in a render
 * that the next letter can interrupt.
 */
const Lists = memo(function Lists(props: SkillListsProps & { search: string }) {
  const { skills, translations, search, isDiscovering, discover, openMarketplace } = props
  const t = useTranslate()
  // groupBy has no entry for an origin without skills, hence the empty defaults. The keys must
  // match what getOrigin returns.
  const { builtin = [], installed = [], 'claude-code': claude = [], agents = [] } = groupBy(skills, getOrigin)
  // Looks in the original wording and in the translation, so either finds a skill, and in the
  // repository too. An empty search finds everything.
  const isFound = ({ name, description, source }: DiscoveredSkill) =>
    containsText(search, [name, description, source?.repo, translations.get(name), translations.get(description)])
  // Has to stay the same function between renders, or every installed card would be drawn again at
  // each new search.
  const getActions = useCallback((skill: DiscoveredSkill) => getInstalledSkillActions(skill, discover), [discover])
  return (
    <>
      <SkillGroup title={t('Built-in Skills')} skills={builtin} {...{ translations, isFound }} />
      <SkillGroup
        title={t('Installed Skills')}
        skills={installed}
        translations={translations}
        isFound={isFound}
        getActions={getActions}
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
        empty={
          search ? (
            <p className="py-4 text-center text-tint-tertiary">{t('No skills match "{{query}}"', { query: search })}</p>
          ) : (
            <EmptyState openMarketplace={openMarketplace} />
          )
        }
      />
      <SkillGroup
        title={t('Claude Code Skills')}
        folder="~/.claude/skills"
        skills={claude}
        {...{ translations, isFound }}
      />
      <SkillGroup
        title={t('Local Agent Skills')}
        folder="~/.agents/skills"
        skills={agents}
        {...{ translations, isFound }}
      />
    </>
  )
})

/**
 * The built-in flag goes before any source. A skill with no source, or with one such as "github"
 * or "marketplace", counts as installed.
 */
function getOrigin({ isBuiltin, source }: DiscoveredSkill) {
  if (isBuiltin) return 'builtin'
  return source?.type === 'claude-code' || source?.type === 'agents' ? source.type : 'installed'
}

/**
 * Used by the button in the group's header and by the one in the empty state. A refusal is written
 * to the log and not shown.
 */
async function openSkillsFolder() {
  const { success, error } = await platform.openSkillsDirectory()
  if (!success) log.error('Failed to open skills directory:', error)
}

interface SkillGroupProps {
  title: string
  /** From which other programs have them, too. */
  folder?: string
  skills: readonly DiscoveredSkill[]
  translations: SkillTranslations
  isFound: (skill: DiscoveredSkill) => boolean
  /**
   * Cards get a menu only where this is given. Of the four groups only the installed one passes
   * it.
   */
  getActions?: (skill: DiscoveredSkill) => ActionMenuItem[]
  controls?: ReactNode
  /** Stands there when nothing is found. A group without it goes then. */
  empty?: ReactNode
}

/**
 * The installed group passes something for the empty case whether people search or not, so its
 * buttons for the folder and for refreshing stay within reach even with no skills.
 */
function SkillGroup(props: SkillGroupProps) {
  const { title, folder, skills, translations, isFound, getActions, controls, empty } = props
  // Several groups stand on the page at once, so each needs an id of its own to be labelled by its
  // own heading.
  const titleId = useId()
  // Skills are switched by name, so two of the same name from different places show the same
  // position. The selector returns the stored array, and the Set is built outside it.
  const enabled = new Set(useSettingsStore(settings => settings.skills.enabledSkillNames))
  // Holds the skill objects and not their names, so two of the same name can differ in whether
  // they are found. With 40 skills and 3 matches the badge reads 3, and 40 list items stay, 37 of
  // them hidden.
  const found = new Set(skills.filter(isFound))
  return (
    <section aria-labelledby={titleId} hidden={!empty && found.size === 0} className="flex flex-col gap-3">
      <div className="flex min-h-7 flex-wrap items-center gap-2">
        <h3 id={titleId} className="font-semibold">
          {title}
        </h3>
        {folder && <code className="text-xs text-tint-tertiary">{folder}</code>}
        <Badge color="parlane-secondary">{found.size}</Badge>
        {controls && <div className="ms-auto flex gap-1">{controls}</div>}
      </div>
      {found.size === 0 && empty}
      <ul
        hidden={found.size === 0}
        className="grid gap-3 @[450px]:grid-cols-2 @[800px]:grid-cols-3 @[1200px]:grid-cols-4"
      >
        {skills.map(skill => (
          // One that is not found is only hidden: making hundreds anew would hold people up at the next letter.
          <li
            key={skill.path}
            hidden={!found.has(skill)}
            className="min-w-0 [contain-intrinsic-height:auto_8rem] [content-visibility:auto]"
          >
            <SkillCard
              skill={skill}
              translatedName={translations.get(skill.name)}
              translatedDescription={translations.get(skill.description)}
              isEnabled={enabled.has(skill.name)}
              onSwitch={turnSkill}
              getActions={getActions}
            />
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * Appears when nothing is searched for and the installed group has no skills, even if other groups
 * have some.
 */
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
