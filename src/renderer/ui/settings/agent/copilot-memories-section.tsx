/*
 * Draws one block for each copilot that has memories, sorted by name, with a count, a button to
 * clear it and a card for each fact. The lists are read from the storage once, on mounting. From
 * then on a deletion goes to the storage first and, when that has worked, is repeated on the copy
 * in the state, so nothing is read again.
 */
import { Button, Loader } from '@mantine/core'
import { useEffect, useState } from 'react'
import type { MemoryEntry } from '../../../../shared/settings/session-settings'
import { useCopilotMemory } from '../../../agent/copilots/copilot-memory'
import { useMyCopilots } from '../../../agent/copilots/my-copilots'
import { clearCopilotMemories, copilotScope, listAllCopilotMemories } from '../../../agent/memory/memories'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { tellUnsaved } from '../../../platform/ui-state/toasts'
import { PopoverConfirm } from '../../render/components/popover-confirm'
import { MemoryCount, MemoryList } from './memory-list'

/**
 * Entries by copilot id. In the state, undefined means not read yet, while an empty Map means that
 * there is nothing to show.
 */
type Lists = ReadonlyMap<string, readonly MemoryEntry[]>

const log = getLogger('copilot-memories')

/** What copilots remember for themselves, a list for each. Nothing when none does. */
export function CopilotMemoriesSection() {
  const t = useTranslate()
  const [lists, setLists] = useState<Lists>()
  const findName = useCopilotNames()

  useEffect(() => {
    listAllCopilotMemories().then(setLists, error => {
      log.error('The memories of the copilots could not be read:', error)
      // An empty Map ends the loader, which would otherwise turn forever after a failed read.
      setLists(new Map())
    })
  }, [])

  if (!lists) return <Loader size="sm" />
  // Edits the newest Map and not the one of this render, so two deletions that end close together
  // do not undo each other. The Map is copied because React would skip a state that is the same
  // object.
  const change = (copilotId: string, edit: (entries: readonly MemoryEntry[]) => readonly MemoryEntry[]) =>
    setLists(known => new Map(known).set(copilotId, edit(known?.get(copilotId) ?? [])))
  const clear = async (copilotId: string) => {
    try {
      await clearCopilotMemories(copilotId)
      // Reached only after the storage has let go of the list. When that fails, the block stays
      // and a toast tells of it.
      change(copilotId, () => [])
    } catch (error) {
      log.error('The memories of a copilot could not be deleted:', error)
      tellUnsaved()
    }
  }
  // A cleared copilot keeps its key with an empty list, and this filter is what makes its block
  // disappear.
  const shown = [...lists]
    .filter(([, entries]) => entries.length > 0)
    .map(([id, entries]) => ({ id, entries, name: findName(id) }))
    .sort((one, other) => one.name.localeCompare(other.name))
  if (shown.length === 0) return null
  return (
    <section className="flex flex-col gap-4">
      <h3 className="font-semibold">{t('Copilot Memories')}</h3>
      <p className="text-tint-secondary">
        {t(
          'Memories saved by chats with a specific copilot. Each copilot has its own list, and global memories stay out of those chats.',
        )}
      </p>
      {shown.map(({ id, entries, name }) => (
        <section key={id} aria-label={name} className="flex flex-col gap-2">
          <div className="flex items-center gap-2">
            <h4 dir="auto" className="min-w-0 truncate font-medium">
              {name}
            </h4>
            <MemoryCount count={entries.length} />
            <PopoverConfirm
              title={t('Clear all memories for "{{name}}"? This cannot be undone.', { name })}
              confirmButtonText={t('Clear all')}
              confirmButtonColor="parlane-error"
              onConfirm={() => void clear(id)}
            >
              <Button size="compact-sm" variant="subtle" color="parlane-error" className="ms-auto shrink-0">
                {t('Clear all')}
              </Button>
            </PopoverConfirm>
          </div>
          <MemoryList
            scope={copilotScope(id)}
            entries={entries}
            onDeleted={deleted => change(id, known => known.filter(entry => entry.id !== deleted))}
          />
        </section>
      ))}
    </section>
  )
}

/** A copilot that is gone may still be known from when its memory was switched on. */
function useCopilotNames(): (id: string) => string {
  const t = useTranslate()
  const { copilots } = useMyCopilots()
  const { owners } = useCopilotMemory()
  const find = (known: readonly { id: string; name: string }[] | undefined, id: string) =>
    known?.find(copilot => copilot.id === id)?.name
  // The copilot's present name wins over the one remembered with its memory. `||` also passes over
  // an empty name, so a block is not left without a heading.
  return id => find(copilots, id) || find(owners, id) || t('Unnamed copilot')
}
