/*
 * Draws the models to choose from, out of sections that are already sorted and counted: an
 * optional automatic entry, a message when there is nothing, favorites, the hosted provider's
 * groups and then the other providers. The tab decides whether the automatic entry and the
 * headings of groups and further providers appear. Selection and actions pass through the props
 * down to the rows, while favorites are looked up in the settings there. Folded providers live in
 * shared state by id, folded groups only in the component.
 */
import { IconStarFilled } from '@tabler/icons-react'
import { useAtomValue } from 'jotai'
import { memo, type ReactNode, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { collapsedProvidersAtom, toggleProviderCollapsed } from '../../../../platform/ui-state/panels'
import type { ModelTab } from '../../../render/components/search-box'
import type { ModelOption } from './model-options'
import { ModelPickerRow, type RowActions } from './model-picker-row'
import { MoreProvidersHeader, ProviderGroupHeader } from './section-headers'
import type { ModelSections } from './use-model-sections'

/**
 * With both left out, the automatic entry is marked as current. With only one of them set, neither
 * that entry nor a model row is marked, since a row needs both to match.
 */
export interface SelectedModel {
  selectedProviderId?: string
  selectedModelId?: string
}

interface ModelListProps extends SelectedModel {
  sections: ModelSections
  tab: ModelTab
  actions: RowActions
  /** An entry that leaves the choice to the program. */
  auto?: { text: string; onSelect: () => void }
  /** Where people get models when there is none to choose. */
  setUp?: ReactNode
}

/**
 * The memo compares props by identity, so it saves work only while the caller passes the same
 * sections, actions, auto and setUp objects again.
 */
export const ModelList = memo((props: ModelListProps) => {
  const { sections, tab, auto, setUp, selectedProviderId, selectedModelId } = props
  const t = useTranslate()
  // As a const this check also tells TypeScript that auto is defined where the entry is drawn.
  // When the entry shows and there is no setUp, the empty message is left out, because there is
  // still something to choose.
  const showsAuto = auto !== undefined && tab === 'all'
  return (
    <>
      {showsAuto && (
        <div className="model-row">
          <button
            type="button"
            className="model-option"
            aria-current={(!selectedProviderId && !selectedModelId) || undefined}
            onClick={auto.onSelect}
          >
            {auto.text}
          </button>
        </div>
      )}
      {sections.isEmpty && (!showsAuto || setUp) && (
        <div className="flex flex-col items-center gap-3 px-3 py-6 text-center text-tint-tertiary">
          {tab === 'favorite' ? t('No favorite models') : t('No eligible models available')}
          {tab === 'all' && setUp}
        </div>
      )}
      {sections.favorites.length > 0 && (
        <section aria-label={t('Favorite')}>
          <div className="flex items-center gap-2 px-2 py-1.5 font-medium">
            <IconStarFilled size={14} aria-hidden />
            {t('Favorite')}
          </div>
          <Rows {...props} options={sections.favorites} showsProvider />
        </section>
      )}
      {!sections.isEmpty && sections.hosted && <HostedProviderSection {...props} hosted={sections.hosted} />}
      {sections.others.length > 0 && <OtherProvidersSection {...props} />}
    </>
  )
})
// The arrow function given to memo has no name of its own to show in React's developer tools.
ModelList.displayName = 'ModelList'

function HostedProviderSection({
  hosted,
  tab,
  ...list
}: ModelListProps & { hosted: NonNullable<ModelSections['hosted']> }) {
  const t = useTranslate()
  const { provider, count, groups } = hosted
  // Ids of folded groups, so every group starts open. The state sits above Section and therefore
  // outlasts folding the provider, but not the removal of this component. It counts only on the
  // 'all' tab: elsewhere the groups have no heading to unfold them with, so their rows are drawn
  // regardless.
  const [collapsedGroups, setCollapsedGroups] = useState<readonly string[]>([])
  // Builds a new array each time, since React skips a state that is the same object. From
  // ['basic'], toggling 'advanced' gives ['basic', 'advanced'], and toggling it again gives
  // ['basic'].
  const toggleGroup = (id: string) =>
    setCollapsedGroups(ids => (ids.includes(id) ? ids.filter(other => other !== id) : [...ids, id]))
  // Groups other than these two go by their id.
  const nameGroup = (id: string) => ({ advanced: t('Advanced'), basic: t('Basic') })[id] ?? id
  return (
    <Section provider={provider} count={count} isHosted>
      {groups.map(({ id, options }) => (
        <div key={id}>
          {/* Without the service's own groups there is one that has no name. */}
          {tab === 'all' && id && (
            <button
              type="button"
              className="w-full px-3 py-1 text-start text-xs text-tint-tertiary"
              aria-expanded={!collapsedGroups.includes(id)}
              onClick={() => toggleGroup(id)}
            >
              {nameGroup(id)}:
            </button>
          )}
          {!(tab === 'all' && collapsedGroups.includes(id)) && <Rows {...list} options={options} />}
        </div>
      ))}
    </Section>
  )
}

function OtherProvidersSection({ sections, tab, ...list }: ModelListProps) {
  return (
    <>
      {tab === 'all' && <MoreProvidersHeader />}
      {sections.others.map(({ provider, options }) => (
        <Section key={provider.id} provider={provider} count={options.length}>
          <Rows {...list} options={options} />
        </Section>
      ))}
    </>
  )
}

interface SectionProps {
  provider: { id: string; name: string }
  count: number
  isHosted?: boolean
  children: ReactNode
}

/** The models of one provider, which can be folded away for good. */
function Section({ provider, count, isHosted = false, children }: SectionProps) {
  // A provider without an entry counts as open. Unlike the groups, this holds on each tab, and a
  // folded provider still shows its header with the count.
  const isCollapsed = useAtomValue(collapsedProvidersAtom)[provider.id] ?? false
  return (
    <section aria-label={provider.name} className={isHosted ? 'border-s-2 border-tint-brand' : undefined}>
      <ProviderGroupHeader
        provider={provider}
        count={count}
        isCollapsed={isCollapsed}
        isHosted={isHosted}
        onToggle={() => toggleProviderCollapsed(provider.id)}
      />
      {!isCollapsed && children}
    </section>
  )
}

interface RowsProps extends SelectedModel {
  options: readonly ModelOption[]
  actions: RowActions
  showsProvider?: boolean
}

/**
 * Provider and model id together identify a row, in the key as in the checks for selection and
 * favorite, because two providers may offer the same model id. Until favorites are set, no row is
 * marked as one.
 */
function Rows({ options, actions, showsProvider, selectedProviderId, selectedModelId }: RowsProps) {
  const favorites = useSettingsStore(settings => settings.favoritedModels)
  return options.map(option => (
    <ModelPickerRow
      key={`${option.providerId}/${option.modelId}`}
      option={option}
      showsProvider={showsProvider}
      isSelected={option.modelId === selectedModelId && isSameProvider(option, selectedProviderId)}
      isFavorite={
        favorites?.some(({ provider, model }) => provider === option.providerId && model === option.modelId) ?? false
      }
      actions={actions}
    />
  ))
}

/** The hosted service goes by two ids. */
function isSameProvider({ providerId, providerName }: ModelOption, selectedId: string | undefined): boolean {
  // The second test accepts the fixed id for an option that carries a different provider id but
  // the hosted service's name. It works in that direction only, and an undefined selection matches
  // nothing.
  return providerId === selectedId || (selectedId === 'parlane-ai' && providerName === 'ParlaneAI')
}
