/*
 * Draws the finds of a scan with a checkbox each and one for all of them. The dialog holds no
 * state of its own: each tick hands a complete new selection to the parent, which passes it back
 * as `selectedIds`. The import is the parent's work too, and `importing` locks the checkboxes
 * while it runs, so the selection stays what was confirmed.
 */
import { Badge, Button, Checkbox } from '@mantine/core'
import type { LocalMemoryCandidate } from '../../../../shared/channels/memory-import-channels'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { ExactText } from '../../render/components/exact-text'

interface MemoryImportReviewModalProps {
  candidates: readonly LocalMemoryCandidate[]
  /**
   * Must hold only ids of `candidates`, since the box for all of them compares the two by their
   * number alone.
   */
  selectedIds: readonly string[]
  /**
   * Locks the ticks and the import button, but not closing: the dialog may go away while the
   * import goes on.
   */
  importing: boolean
  opened: boolean
  onClose: () => void
  onImport: () => void
  /**
   * Gets the whole selection as it should be from now on, not the one id that has changed.
   */
  onSelectedIdsChange: (ids: string[]) => void
}

/** Has people choose which of the facts that other agents know become memories. */
export function MemoryImportReviewModal(props: MemoryImportReviewModalProps) {
  const { candidates, selectedIds, importing, opened, onClose, onImport, onSelectedIdsChange } = props
  const t = useTranslate()
  // Besides the quick lookup for each row, this counts an id once even if it was given twice.
  const selected = new Set(selectedIds)
  // Without the check of the length, an empty list would show the box as ticked, as 0 equals 0.
  // With one of two selected this is false, and the box is half ticked instead.
  const areAllSelected = candidates.length > 0 && selected.size === candidates.length
  const selectAll = (isWanted: boolean) => onSelectedIdsChange(isWanted ? candidates.map(({ id }) => id) : [])
  // A new id goes to the end, so the order is that of ticking and not of the list. Unticking makes
  // a new array, as the given one belongs to the parent.
  const select = (id: string, isWanted: boolean) =>
    onSelectedIdsChange(isWanted ? [...selectedIds, id] : selectedIds.filter(known => known !== id))
  return (
    <AdaptiveModal opened={opened} onClose={onClose} size="lg" title={t('Review local memories')}>
      <div className="flex flex-col gap-3">
        <p>{t('Parlane found these memories in Claude and Codex. Select the ones you want to import.')}</p>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <Checkbox
            label={t('Select all')}
            checked={areAllSelected}
            indeterminate={selected.size > 0 && !areAllSelected}
            disabled={importing}
            onChange={event => selectAll(event.currentTarget.checked)}
          />
          <span className="text-tint-tertiary">{t('{{count}} selected', { count: selected.size })}</span>
        </div>
        <ul className="flex max-h-[min(420px,50dvh)] flex-col gap-2 overflow-y-auto">
          {candidates.map(({ id, content, source, displayPath }) => (
            <li key={id} className="rounded-md border border-line px-3 py-2">
              <Checkbox
                checked={selected.has(id)}
                disabled={importing}
                onChange={event => select(id, event.currentTarget.checked)}
                label={
                  <span dir="auto" className="block w-fit whitespace-pre-wrap wrap-anywhere">
                    <ExactText isProse text={content} />
                  </span>
                }
                description={
                  <span className="flex flex-wrap items-center gap-2">
                    <Badge variant="light">{source === 'claude' ? 'Claude' : 'Codex'}</Badge>
                    <span dir="ltr" className="font-mono wrap-anywhere">
                      {displayPath}
                    </span>
                  </span>
                }
              />
            </li>
          ))}
        </ul>
      </div>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={onClose} />
        <Button disabled={selected.size === 0} loading={importing} onClick={onImport}>
          {t('Import selected')}
        </Button>
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
