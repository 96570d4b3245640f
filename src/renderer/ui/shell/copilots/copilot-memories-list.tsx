/*
 * Reads the memories in the scope of one copilot and lists them with their count. The entries are
 * a local copy: undefined means that they are still being read, and a deletion reported by the
 * list is taken out of the copy without reading again.
 */
import { Loader } from '@mantine/core'
import { useEffect, useState } from 'react'
import type { MemoryEntry } from '../../../../shared/settings/session-settings'
import { copilotScope, listMemoriesForScope } from '../../../agent/memory/memories'
import { useTranslate } from '../../../locales/translate'
import { getLogger } from '../../../platform/logging/logger'
import { MemoryCount, MemoryList } from '../../settings/agent/memory-list'

const log = getLogger('copilot-memories')

/** What one copilot remembers for itself. */
export function CopilotMemoriesList({ copilotId }: { copilotId: string }) {
  const t = useTranslate()
  const [entries, setEntries] = useState<readonly MemoryEntry[]>()

  useEffect(() => {
    // Belongs to this run of the effect, so a late answer for an earlier copilot cannot replace
    // the entries of the current one.
    let isShown = true
    // Brings the loader back, so that the former copilot's memories do not stand under the new
    // one.
    setEntries(undefined)
    listMemoriesForScope(copilotScope(copilotId))
      .catch(error => {
        // A failed read ends as an empty list, and the loader does not turn forever.
        log.error('The memories of a copilot could not be read:', error)
        return []
      })
      .then(found => isShown && setEntries(found))
    return () => {
      isShown = false
    }
  }, [copilotId])

  if (!entries) return <Loader size="sm" />
  return (
    <section className="flex flex-col gap-2">
      <div className="flex items-center gap-2">
        <h3 className="font-medium">{t('Memories')}</h3>
        <MemoryCount count={entries.length} />
      </div>
      {entries.length === 0 && (
        <p className="text-tint-tertiary italic">
          {t('No memories yet. Chats with this copilot save durable facts here.')}
        </p>
      )}
      <MemoryList
        scope={copilotScope(copilotId)}
        entries={entries}
        onDeleted={id => setEntries(known => known?.filter(entry => entry.id !== id))}
      />
    </section>
  )
}
