/*
 * A search palette with the popular skills and, below them, what the marketplace finds for the
 * same text. The typed text goes straight to the marketplace search and, deferred, to the filter
 * over the popular skills. Both lists pass through rowsOf, which adds the translations and whether
 * an installation is running; SkillRow then compares the entry with the installed skills. The
 * result of that goes along when a row is chosen, so the badge and the action rest on the same
 * state.
 */
import { Avatar, Badge } from '@mantine/core'
import { IconDownload, IconReplace } from '@tabler/icons-react'
import { uniq } from 'es-toolkit'
import { memo, useDeferredValue, useState } from 'react'
import type { DiscoveredSkill } from '../../../../../shared/skills/skills'
import { SKILLS_POPULAR } from '../../../../content/popular-skills'
import { containsText } from '../../../../core/format/contains-text'
import { formatCompactNumber } from '../../../../core/format/numbers'
import { useTranslate } from '../../../../locales/translate'
import { Palette, PaletteRow, PaletteSection } from '../../../render/components/palette'
import { type SkillTranslations, useSkillTranslation } from '../use-skill-translation'
import { compareWithInstalled, type EntryState, getEntryUniqueKey, type SkillEntry } from './entries'
import { useMarketplaceInstall } from './use-marketplace-install'
import { useMarketplaceSearch } from './use-marketplace-search'

/** All at once, as their number is known; results come by the hundred, and the first ones are read first. */
const POPULAR_TEXTS = SKILLS_POPULAR.map(({ title, description }) => ({ name: title, description }))
const RESULTS_AT_ONCE = 8

interface SkillsSpotlightProps {
  opened: boolean
  onClose: () => void
  installed: readonly DiscoveredSkill[]
  /** Keeps its identity, or all rows are drawn anew. */
  onInstalled: () => void
}

/** Offers well-known skills and searches the marketplace. It stays open, as people often take several. */
export function SkillsSpotlight({ opened, onClose, installed, onInstalled }: SkillsSpotlightProps) {
  const t = useTranslate()
  const [typed, setTyped] = useState('')
  const { results, hasMore, isLoadingMore, loadMore, ...search } = useMarketplaceSearch(typed)
  // A list of entry keys, so several rows can show a running installation at once. A skill that
  // stands in both sections under the same key shows it in both.
  const { installing, choose } = useMarketplaceInstall(onInstalled)
  // The letter must not wait for the rows.
  const wanted = useDeferredValue(typed)
  // POPULAR_TEXTS gives the title as the name, so these translations are looked up by title.
  // Results are handed over as they are and looked up by name, which is why rowsOf tries the title
  // first.
  const ofPopular = useSkillTranslation(POPULAR_TEXTS, POPULAR_TEXTS.length).translations
  const ofResults = useSkillTranslation(results, RESULTS_AT_ONCE).translations
  // Looks through the original and the translated texts, so people can search in either language.
  // The source counts too: 'ann/tools' would find what comes from there.
  const popular = SKILLS_POPULAR.filter(({ title, description, source }) =>
    containsText(wanted, [title, description, source, ofPopular.get(title), ofPopular.get(description)]),
  )
  // The group stands before the key in the id, because the same skill may be in both sections at
  // once and its two rows would otherwise share an id.
  const rowsOf = (entries: readonly OfferedSkill[], group: 'popular' | 'search', translations: SkillTranslations) =>
    entries.map(entry => {
      // The id of the entry, or source and name without one: 'ann/tools' and 'tides' give
      // 'ann/tools/tides'. It has to be made as in the installing list, or the running badge
      // wouldn't show.
      const key = getEntryUniqueKey(entry)
      return (
        <SkillRow
          key={key}
          id={`${group}-${key}`}
          translatedTitle={translations.get(entry.title ?? entry.name)}
          translatedDescription={translations.get(entry.description ?? '')}
          isInstalling={installing.includes(key)}
          {...{ entry, installed, choose }}
        />
      )
    })
  // The end of the list loads more only if there is more, nothing is being loaded and the last
  // search hasn't failed. Without the last condition a failure with the end still in sight could
  // ask again and again; people retry with the 'failed' row instead.
  return (
    <Palette
      opened={opened}
      onClose={onClose}
      label={t('Add Skills')}
      placeholder={t('Search skills...')}
      search={typed}
      onSearchChange={setTyped}
      emptyText={t('Nothing found...')}
      onEndInSight={hasMore && !isLoadingMore && !search.hasFailed ? loadMore : undefined}
    >
      <PaletteSection title={t('Popular Skills')}>{rowsOf(popular, 'popular', ofPopular)}</PaletteSection>
      <PaletteSection title={t('Search Results')}>
        {search.isTooShort && (
          <PaletteRow
            id="hint"
            label={t('Type at least 2 characters')}
            description={t('Search starts after a short pause to reduce requests')}
          />
        )}
        {rowsOf(results, 'search', ofResults)}
        {search.isSearching && (
          <PaletteRow
            id="searching"
            isBusy
            label={t('Searching skills...')}
            description={t('Fetching marketplace results')}
          />
        )}
        {search.hasFailed && (
          <PaletteRow id="failed" label={t('Failed to load')} description={t('Retry')} onChoose={search.searchAgain} />
        )}
      </PaletteSection>
      <PaletteSection title={t('More')}>
        {(hasMore || isLoadingMore) && (
          <PaletteRow
            id="more"
            label={isLoadingMore ? t('Loading more skills...') : t('Load more skills')}
            description={t('Fetch next batch from marketplace')}
            isBusy={isLoadingMore}
            onChoose={loadMore}
          />
        )}
      </PaletteSection>
      <PaletteSection title={t('Status')}>
        {results.length > 0 && <StatusRow {...{ count: results.length, hasMore, isLoadingMore }} />}
      </PaletteSection>
    </Palette>
  )
}

/**
 * Loading is looked at first and wins over hasMore. With 40 results, more to come and nothing on
 * its way, the label is 'Loaded 40 skills · Scroll to load more'. The row has no onChoose, as it
 * only informs.
 */
function StatusRow({ count, hasMore, isLoadingMore }: { count: number; hasMore: boolean; isLoadingMore: boolean }) {
  const t = useTranslate()
  return (
    <PaletteRow
      id="status"
      label={
        isLoadingMore
          ? t('Loaded {{count}} skills · Loading next batch...', { count })
          : hasMore
            ? t('Loaded {{count}} skills · Scroll to load more', { count })
            : t('Loaded {{count}} skills · Reached end', { count })
      }
      description={
        hasMore
          ? t('More results will load automatically when you reach the bottom')
          : t('No more marketplace results for current query')
      }
    />
  )
}

/**
 * Popular skills bring a title to be read. Entries without one are shown by their name.
 */
type OfferedSkill = SkillEntry & { title?: string }

/**
 * memo compares these one by one, so a row is spared only if entry, installed and choose keep
 * their identity. A new installed list draws all rows again, which is needed, as any of them may
 * have changed its state.
 */
interface SkillRowProps {
  id: string
  entry: OfferedSkill
  translatedTitle?: string
  translatedDescription?: string
  installed: readonly DiscoveredSkill[]
  isInstalling: boolean
  choose: (entry: SkillEntry, state: EntryState) => unknown
}

/** Hundreds of them are there while people type. */
const SkillRow = memo(function SkillRow(props: SkillRowProps) {
  const { id, entry, translatedTitle, translatedDescription, installed, isInstalling, choose } = props
  // Worked out on each drawing and kept nowhere, so a new installed list is enough to turn 'new'
  // into 'installed'.
  const state = compareWithInstalled(entry, installed)
  const label = joinDifferent(entry.title ?? entry.name, translatedTitle)
  // The source comes first, then the translation, then the original text. Without a translation
  // the other two remain.
  const description = joinDifferent(entry.source, translatedDescription, entry.description)
  return (
    <PaletteRow
      id={id}
      icon={<Avatar size={28} name={entry.name.replaceAll('-', ' ')} />}
      label={label}
      description={description}
      hint={`${label}\n${description}`}
      right={<StateBadge state={isInstalling ? 'installing' : state} installs={entry.installs} />}
      onChoose={() => choose(entry, state)}
    />
  )
})

/**
 * Leaves out missing and empty texts and repetitions. 'Tides' with the translation 'Gezeiten'
 * gives 'Tides · Gezeiten', while 'PDF' translated as 'PDF' stands there once.
 */
const joinDifferent = (...texts: (string | undefined)[]) => uniq(texts.filter(Boolean)).join(' · ')

/**
 * The row passes 'installing' in place of the compared state, so a running installation hides
 * whether the skill is new or replaces another. A new one shows its number of installs, with 0
 * where none is given.
 */
function StateBadge({ state, installs = 0 }: { state: EntryState | 'installing'; installs?: number }) {
  const t = useTranslate()
  if (state === 'installed') return <Badge color="parlane-success">{t('Installed')}</Badge>
  if (state === 'installing') return <Badge color="parlane-brand">{t('Installing')}</Badge>
  if (state === 'new')
    return (
      <span className="flex shrink-0 items-center gap-1 text-xs text-tint-tertiary tabular-nums">
        <IconDownload size={14} aria-hidden />
        {formatCompactNumber(installs)}
      </span>
    )
  // Only the object with replaces is left here. An installed skill without a known repository,
  // such as one made by hand, shows as '?'.
  const source = state.replaces.source?.repo ?? '?'
  return (
    <Badge color="parlane-warning" className="max-w-2/5 shrink-0" leftSection={<IconReplace size={12} />}>
      {t('Replace {{source}}', { source })}
    </Badge>
  )
}
