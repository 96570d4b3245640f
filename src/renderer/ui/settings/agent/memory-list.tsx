/*
 * Draws remembered facts as cards with a date and a delete button, and a badge that sets their
 * number against the limit. The cards come straight from `entries`: a deletion goes to the
 * storage, and the parent is told afterwards so that it can pass a shorter list.
 */
import { ActionIcon, Badge } from '@mantine/core'
import { IconTrash } from '@tabler/icons-react'
import { MEMORY_MAX_ENTRIES, type MemoryEntry } from '../../../../shared/settings/session-settings'
import { deleteMemoryForScope, type MemoryScope } from '../../../agent/memory/memories'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { useLanguage } from '../../../platform/settings/current-settings'
import { tellUnsaved } from '../../../platform/ui-state/toasts'
import { ExactText } from '../../render/components/exact-text'

const log = getLogger('memories')

interface MemoryListProps {
  /**
   * Has to be the scope that `entries` were read from, because an entry is deleted by scope and id
   * together.
   */
  scope: MemoryScope
  entries: readonly MemoryEntry[]
  /** After it has been deleted from the storage. */
  onDeleted: (id: string) => void
}

/** What is remembered, a card for each fact. */
export function MemoryList({ scope, entries, onDeleted }: MemoryListProps) {
  const t = useTranslate()
  const language = useLanguage()
  const remove = async (id: string) => {
    try {
      // Awaited before the parent hears of it. If it fails, the card stays and a toast says so, so
      // the list does not hide a fact that is still stored.
      await deleteMemoryForScope(scope, id)
      onDeleted(id)
    } catch (error) {
      log.error('A memory could not be deleted:', error)
      tellUnsaved()
    }
  }
  return (
    <ul className="flex flex-col gap-2">
      {entries.map(({ id, content, createdAt }) => (
        <li key={id} className="flex items-start gap-2 rounded-md border border-line px-3 py-2">
          <div className="min-w-0 flex-1">
            <p dir="auto" className="w-fit whitespace-pre-wrap wrap-anywhere">
              <ExactText isProse text={content} />
            </p>
            <p className="text-xs text-tint-tertiary">{new Date(createdAt).toLocaleDateString(language)}</p>
          </div>
          <ActionIcon aria-label={t('Delete')} onClick={() => void remove(id)}>
            <IconTrash size={18} />
          </ActionIcon>
        </li>
      ))}
    </ul>
  )
}

/** How many facts there are, and how many there may be. */
export function MemoryCount({ count }: { count: number }) {
  // With 2 entries and a limit of 100 this reads 2/100. The limit is only shown here, not
  // enforced.
  return (
    <Badge variant="light" color="parlane-tertiary" className="tabular-nums">
      {count}/{MEMORY_MAX_ENTRIES}
    </Badge>
  )
}
