/*
 * Puts a text field beside a switch between two tabs. It holds no state of its own: each change
 * goes to the caller, and shows only when it comes back as `search` or `tab`.
 */
import { TextInput } from '@mantine/core'
import { IconSearch } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { TestId } from '../../test-ids'
import { SegmentedControl } from './segmented-control'

/**
 * The switch hands back a plain string, which is narrowed to this type: "favorite" stays, and
 * whatever else comes counts as "all".
 */
export type ModelTab = 'all' | 'favorite'

interface SearchBoxProps {
  search: string
  /**
   * Without it the switch stands at "all", also after a press on the other tab.
   */
  tab?: ModelTab
  onSearchChange: (search: string) => void
  onTabChange: (tab: ModelTab) => void
}

/** Narrows a list of models: by text, and to the favourites. */
export function SearchBox({ search, tab = 'all', onSearchChange, onTabChange }: SearchBoxProps) {
  const t = useTranslate()
  return (
    <div className="flex items-center gap-2">
      <TextInput
        variant="unstyled"
        className="min-w-0 flex-1"
        leftSection={<IconSearch size={16} />}
        placeholder={t('Search models')}
        aria-label={t('Search models')}
        data-autofocus // In a list or sheet that has just opened.
        data-testid={TestId.model.searchInput}
        value={search}
        onChange={event => onSearchChange(event.currentTarget.value)}
      />
      <SegmentedControl
        size="xs"
        fullWidth={false}
        value={tab}
        onChange={value => onTabChange(value === 'favorite' ? 'favorite' : 'all')}
        data={[
          { value: 'all', label: t('All') },
          { value: 'favorite', label: t('Favorite') },
        ]}
      />
    </div>
  )
}
