/*
 * Shows the global memories and, on desktop-like platforms, offers facts found in the memories of
 * other agents. On mounting, the stored entries are read first, and then a scan runs if the
 * automatic one has not been done yet. A scan compares its finds with the entries it is given, so
 * each caller reads them afresh before it. Finds go to the review dialog, and an import ends with
 * another read and another scan, which leaves only what is still unknown.
 */
import { Button, Loader } from '@mantine/core'
import { IconRefresh } from '@tabler/icons-react'
import { useEffect, useState } from 'react'
import type { LocalMemoryCandidate } from '../../../../shared/channels/memory-import-channels'
import type { MemoryEntry } from '../../../../shared/settings/session-settings'
import { hasCompletedLocalMemoryAutoScan, markLocalMemoryAutoScanCompleted } from '../../../agent/memory/local-memories'
import { GLOBAL_SCOPE, importMemories, listMemoriesForScope } from '../../../agent/memory/memories'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { MemoryImportReviewModal } from './memory-import-review-modal'
import { MemoryCount, MemoryList } from './memory-list'

const log = getLogger('memories')

/** What is remembered in all chats, and what other agents on this machine know that could be. */
export function MemoriesSection() {
  const t = useTranslate()
  // Undefined until the first read, which keeps the note about having no memories from flashing
  // up; the count shows 0 meanwhile.
  const [entries, setEntries] = useState<readonly MemoryEntry[]>()
  const scan = useLocalScan()
  const [isReviewing, setReviewing] = useState(false)
  const [isImporting, setImporting] = useState(false)

  // Gives the entries back as well as setting them, because the running function would still see
  // the old state, and the scan needs the new list.
  const read = async () => {
    const found = await listMemoriesForScope(GLOBAL_SCOPE)
    setEntries(found)
    return found
  }
  const review = async (known: readonly MemoryEntry[]) => {
    // A failed scan counts as nothing to review, so the dialog stays closed and only the toast of
    // `run` appears.
    if (await scan.run(known)) setReviewing(true)
  }
  const start = async () => {
    const known = await read()
    // The entries are read before this check, so they are shown on every platform; only the scan
    // is left out.
    if (!platform.isDesktopLike || (await hasCompletedLocalMemoryAutoScan())) return
    // Marked before the scan and not after it: one that fails or is cut short is not repeated by
    // itself at the next visit. The button is the way to try again.
    await markLocalMemoryAutoScanCompleted()
    await review(known)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => void start().catch(error => log.error('The memories could not be read:', error)), [])

  const importSelected = async () => {
    // Goes through the finds and not the ids, so the texts keep the order of the scan, however
    // they were ticked.
    const texts = scan.found.filter(({ id }) => scan.selectedIds.includes(id)).map(({ content }) => content)
    if (texts.length === 0) return
    setImporting(true)
    try {
      // All fields besides `imported` count entries that were skipped, by reason, and are added up
      // for the toast. A field that is no number would spoil that sum.
      const { imported, ...skipped } = await importMemories(texts)
      // Has to come before the scan below: with the old entries, what was just imported would be
      // offered again. Of two finds with one imported, one is left.
      const known = await read()
      // Closed before the scan, which selects all that is left and would change the ticks in an
      // open dialog.
      setReviewing(false)
      await scan.run(known)
      toastActions.add(
        t(
          'Imported {{imported}} memories. {{skipped}} duplicate, invalid, oversized, or over-limit entries were skipped.',
          { imported, skipped: Object.values(skipped).reduce((sum, count) => sum + count, 0) },
        ),
      )
    } catch (error) {
      // When the import itself throws, the dialog is still open with its selection, so people can
      // press the button again.
      log.error('The memories could not be imported:', error)
      toastActions.add(t('Failed to import memories.'))
    } finally {
      setImporting(false)
    }
  }
  return (
    <section className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <h3 className="font-semibold">{t('Memories')}</h3>
        <MemoryCount count={entries?.length ?? 0} />
        {platform.isDesktopLike && (
          <Button
            size="compact-sm"
            variant="default"
            className="ms-auto"
            leftSection={<IconRefresh size={14} />}
            loading={scan.isRunning}
            onClick={() => void read().then(review)}
          >
            {t('Scan again')}
          </Button>
        )}
      </div>
      <p className="text-tint-secondary">
        {t(
          'Facts the agent saved from your conversations. They are loaded into new agent sessions; deleting one only affects future sessions.',
        )}
      </p>
      {platform.isDesktopLike && (
        <p className="text-xs text-tint-tertiary">
          {t(
            'Local Claude and Codex memories are scanned automatically only once; use the scan button to check for new ones. Nothing is imported until you review and confirm it.',
          )}
        </p>
      )}
      <ScanStatus scan={scan} onReview={() => setReviewing(true)} />
      {entries?.length === 0 && (
        <p className="text-tint-tertiary italic">
          {t('No memories yet. The agent saves durable facts here as you work together.')}
        </p>
      )}
      {entries && <MemoryList scope={GLOBAL_SCOPE} entries={entries} onDeleted={() => void read()} />}
      <MemoryImportReviewModal
        candidates={scan.found}
        selectedIds={scan.selectedIds}
        importing={isImporting}
        opened={isReviewing}
        onClose={() => setReviewing(false)}
        onImport={() => void importSelected()}
        onSelectedIdsChange={scan.select}
      />
    </section>
  )
}

/** Looks for what other agents know and is no memory yet. */
function useLocalScan() {
  const t = useTranslate()
  // 'idle' is kept apart from 'done' so that nobody is told of an empty result before a scan has
  // run.
  const [state, setState] = useState<'idle' | 'running' | 'done'>('idle')
  const [found, setFound] = useState<readonly LocalMemoryCandidate[]>([])
  const [selectedIds, select] = useState<readonly string[]>([])

  /** Whether there is something to review. */
  const run = async (known: readonly MemoryEntry[]): Promise<boolean> => {
    setState('running')
    try {
      const { candidates } = await platform.scanLocalAgentMemories()
      // Compared by the exact text: a fact that differs in one letter or space counts as new.
      const contents = new Set(known.map(({ content }) => content))
      const unknown = candidates.filter(({ content }) => !contents.has(content))
      setFound(unknown)
      // Everything new starts selected, so people untick what they do not want. It is set together
      // with the finds, since ids of an earlier scan may no longer exist.
      select(unknown.map(({ id }) => id))
      return unknown.length > 0
    } catch (error) {
      log.error('The memories of other agents could not be read:', error)
      toastActions.add(t('Failed to scan local memories.'))
      // The finds and the selection of an earlier scan are left as they were.
      return false
    } finally {
      setState('done')
    }
  }
  return { run, found, selectedIds, select, isRunning: state === 'running', isDone: state === 'done' }
}

/**
 * The outer element is there even when it is empty, because screen readers announce changes inside
 * a status region more reliably than a region that has just been added. While a scan runs, earlier
 * finds are hidden but not dropped.
 */
function ScanStatus({ scan, onReview }: { scan: ReturnType<typeof useLocalScan>; onReview: () => void }) {
  const t = useTranslate()
  const { isRunning, isDone, found } = scan
  return (
    <div role="status">
      {isRunning && (
        <p className="flex items-center gap-2 text-tint-secondary">
          <Loader size={14} />
          {t('Scanning local memories…')}
        </p>
      )}
      {!isRunning && found.length > 0 && (
        <p className="flex flex-wrap items-center justify-between gap-2 rounded-md bg-wash-brand px-3 py-2">
          {t('Found {{count}} new local memories.', { count: found.length })}
          <Button size="compact-sm" onClick={onReview}>
            {t('Review')}
          </Button>
        </p>
      )}
      {isDone && found.length === 0 && <p className="text-tint-tertiary">{t('No new local memories were found.')}</p>}
    </div>
  )
}
