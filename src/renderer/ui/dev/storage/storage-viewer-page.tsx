import { ActionIcon, Loader, TextInput } from '@mantine/core'
import { IconDatabase, IconEye, IconFile, IconRefresh, IconSearch } from '@tabler/icons-react'
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { Virtuoso } from 'react-virtuoso'
import { storage } from '../../../platform/storage'
import { formatAttachmentSize } from '../../chat/message/attachments/attachment-labels'
import { AppTooltip } from '../../render/components/app-tooltip'
import { DevHeading } from '../dev-heading'
import { Code, LongTable } from '../long-table'
import { Mark } from '../mark'
import { readEntries, type StoredEntry } from './stored-entries'
import { type Selection, StoredTextDialog } from './stored-text-dialog'

/** Everything that the program has stored. Nothing can be changed here. */
export function StorageViewerPage() {
  const { entries, blobKeys, isLoading, error, load } = useStored()
  const [search, setSearch] = useState('')
  const [selection, setSelection] = useState<Selection>()

  const query = search.trim().toLowerCase()
  const foundEntries = useMemo(
    () => entries.filter(({ key, preview = '' }) => [key, preview].some(text => text.toLowerCase().includes(query))),
    [entries, query],
  )
  const foundBlobs = useMemo(() => blobKeys.filter(key => key.toLowerCase().includes(query)), [blobKeys, query])
  const explainEmpty = (stored: readonly unknown[], noMatch: string, nothing: string) => {
    if (stored.length > 0) return noMatch
    return isLoading ? 'Loading...' : nothing
  }
  return (
    <>
      <DevHeading
        title="Storage Explorer"
        icon={<IconDatabase size={22} aria-hidden />}
        badge={<Mark>{entries.length} entries</Mark>}
        description="Inspect all persisted key-value records and blob payloads from the platform storage implementation."
      >
        <AppTooltip label="Refresh">
          <ActionIcon variant="light" size="lg" aria-label="Refresh" disabled={isLoading} onClick={load}>
            {isLoading ? <Loader size={18} /> : <IconRefresh size={18} />}
          </ActionIcon>
        </AppTooltip>
      </DevHeading>
      <TextInput
        leftSection={<IconSearch size={16} />}
        placeholder="Search by key or preview"
        aria-label="Search by key or preview"
        value={search}
        onChange={event => setSearch(event.currentTarget.value)}
      />
      {error && (
        <p role="alert" className="rounded-md border border-line p-4 text-tint-error">
          {error}
        </p>
      )}
      <Panel
        icon={<IconDatabase size={18} aria-hidden />}
        title="Key-Value Store"
        count={entries.length}
        note={'Preview stored JSON values. Click "View" to open the full payload.'}
      >
        <LongTable
          label="Key-Value Store"
          height={340}
          columns={columnsOf(entry => setSelection({ kind: 'value', ...entry }))}
          rows={foundEntries}
          keyOf={({ key }) => key}
          empty={explainEmpty(entries, 'No items match the current filter.', 'No stored key-value data found.')}
        />
      </Panel>
      <Panel
        icon={<IconFile size={18} aria-hidden />}
        title="Blob Store"
        count={blobKeys.length}
        note="Blob payloads are stored separately (e.g. large text, files, parsed content). Select a key to load its contents."
      >
        {foundBlobs.length === 0 ? (
          <p className="p-6 text-center text-tint-tertiary">
            {explainEmpty(blobKeys, 'No blob keys match the current filter.', 'No blob entries found.')}
          </p>
        ) : (
          <Virtuoso
            style={{ height: 220 }}
            data={foundBlobs}
            computeItemKey={(_, key) => key}
            itemContent={(_, key) => (
              <div className="flex items-center justify-between gap-2 border-t border-line py-1 pe-2">
                <Code className="max-w-4/5 truncate">{key}</Code>
                <ViewButton name={key} onClick={() => setSelection({ kind: 'blob', key })} />
              </div>
            )}
          />
        )}
      </Panel>
      <StoredTextDialog selection={selection} onClose={() => setSelection(undefined)} />
    </>
  )
}

/** What is stored, as it was when the page was opened or asked for it again. */
function useStored() {
  const [entries, setEntries] = useState<readonly StoredEntry[]>([])
  const [blobKeys, setBlobKeys] = useState<readonly string[]>([])
  const [isLoading, setLoading] = useState(true)
  const [error, setError] = useState<string>()
  const latest = useRef(entries)
  const reading = useRef<AbortController>(undefined)

  const load = useCallback(async () => {
    reading.current?.abort()
    reading.current = new AbortController()
    const { signal } = reading.current
    setLoading(true)
    setError(undefined)
    const readBlobKeys = async () => {
      const keys = await storage.getBlobKeys()
      if (!signal.aborted) setBlobKeys(keys.toSorted())
    }
    const showEntries = (read: StoredEntry[]) => {
      latest.current = read
      setEntries(read)
    }
    try {
      await Promise.all([readEntries(latest.current, showEntries, signal), readBlobKeys()])
    } catch (failure) {
      if (!signal.aborted) setError((failure instanceof Error && failure.message) || 'Failed to load storage data')
    }
    if (!signal.aborted) setLoading(false)
  }, [])
  useEffect(() => {
    void load()
    return () => reading.current?.abort()
  }, [load])
  return { entries, blobKeys, isLoading, error, load }
}

const columnsOf = (open: (entry: StoredEntry) => void) => [
  {
    title: 'Key',
    className: 'w-2/5 max-sm:w-auto',
    draw: ({ key }: StoredEntry) => <Code className="wrap-anywhere">{key}</Code>,
  },
  {
    title: 'Type',
    className: 'w-[15%] max-sm:hidden',
    draw: ({ type }: StoredEntry) => type && <Mark tone="gray">{type}</Mark>,
  },
  {
    title: 'Preview',
    className: 'max-sm:hidden',
    draw: ({ preview }: StoredEntry) => (
      <span dir="auto" className="line-clamp-2 text-tint-tertiary wrap-anywhere">
        {preview}
      </span>
    ),
  },
  { title: 'Size', className: 'w-25 max-sm:w-20', draw: ({ size }: StoredEntry) => formatAttachmentSize(size) },
  {
    title: 'Actions',
    className: 'w-[90px]',
    draw: (entry: StoredEntry) => <ViewButton name={entry.key} onClick={() => open(entry)} />,
  },
]

const ViewButton = ({ name, onClick }: { name: string; onClick: () => void }) => (
  <button
    type="button"
    aria-label={`View ${name}`}
    className="inline-flex shrink-0 items-center gap-1 rounded-md px-2 py-0.5 text-xs font-semibold text-tint-brand hover:bg-wash-brand"
    onClick={onClick}
  >
    <IconEye size={16} aria-hidden /> View
  </button>
)

interface PanelProps {
  icon: ReactNode
  title: string
  count: number
  note: string
  children: ReactNode
}

const Panel = ({ icon, title, count, note, children }: PanelProps) => (
  <section className="flex flex-col gap-2 rounded-md border border-line p-4">
    <header className="flex flex-wrap items-center justify-between gap-x-4 gap-y-1">
      <h2 className="flex items-center gap-2 text-base font-semibold">
        {icon} {title} <Mark tone="gray">{count}</Mark>
      </h2>
      <p className="text-xs text-tint-tertiary">{note}</p>
    </header>
    {children}
  </section>
)
