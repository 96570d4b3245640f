import { Button, Loader } from '@mantine/core'
import { IconRefresh } from '@tabler/icons-react'
import { type ReactNode, useCallback, useEffect, useState } from 'react'
import type { LongFileDebugSnapshot } from '../../../../shared/long-files/requests'
import { runSessionAttachmentRagMaintenancePass } from '../../../engine/attachments/clean-up-long-files'
import { listWaitingFiles } from '../../../engine/queue/waiting-files'
import { platform } from '../../../platform/desktop/platform'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { Mark } from '../mark'
import { RecentAttachments } from './recent-attachments'
import { STATUSES } from './status-tones'

/** The databases in which long files are searched: what is in them, and what can be done about it. */
export function SessionAttachmentRagDevPane({ active = true }: { active?: boolean }) {
  const { snapshot, error, running, load, clear, maintain } = useLongFileDatabases()
  useEffect(() => {
    if (active) void load()
  }, [active, load])
  return (
    <div className="flex flex-col gap-6">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <p className="text-tint-tertiary">Inspect local libsql state for session attachment RAG.</p>
        <div className="flex flex-wrap gap-2">
          <Button
            size="compact-sm"
            variant="light"
            loading={running.maintaining}
            disabled={running.loading || running.clearing}
            onClick={maintain}
          >
            Run Maintenance
          </Button>
          <Button
            size="compact-sm"
            variant="light"
            color="parlane-error"
            loading={running.clearing}
            disabled={running.loading}
            onClick={clear}
          >
            Clear DB
          </Button>
          <Button size="compact-sm" variant="light" leftSection={<IconRefresh size={14} />} onClick={load}>
            Refresh
          </Button>
        </div>
      </header>
      {running.loading && (
        <p role="status" className="flex items-center gap-2">
          <Loader size={16} /> Loading debug snapshot...
        </p>
      )}
      {error && (
        <p role="alert" className="text-tint-error">
          {error}
        </p>
      )}
      {snapshot && <Snapshot {...snapshot} />}
    </div>
  )
}

type Action = 'loading' | 'clearing' | 'maintaining'

function useLongFileDatabases() {
  const [snapshot, setSnapshot] = useState<LongFileDebugSnapshot>()
  const [error, setError] = useState<string>()
  const [running, setRunning] = useState<Partial<Record<Action, boolean>>>({})

  const run = useCallback(async (action: Action, work: () => Promise<unknown>) => {
    setRunning(current => ({ ...current, [action]: true }))
    setError(undefined)
    try {
      await work()
    } catch (failure) {
      setError(failure instanceof Error ? failure.message : String(failure))
    }
    setRunning(current => ({ ...current, [action]: false }))
  }, [])

  const load = useCallback(async () => {
    if (platform.type !== 'desktop') return setError('Session-RAG debug pane is only available on desktop')
    await run('loading', async () => setSnapshot(await platform.getSessionAttachmentRagController().getDebugSnapshot()))
  }, [run])

  const clear = async () => {
    if (platform.type !== 'desktop') return
    const message = 'Clear all Session-RAG libsql data? This cannot be undone.'
    if (!(await openDialog('confirm', { title: 'Clear DB', message, danger: true }))) return
    await run('clearing', async () => {
      await platform.getSessionAttachmentRagController().clearAll()
      await load()
    })
  }

  const maintain = () =>
    run('maintaining', async () => {
      await runSessionAttachmentRagMaintenancePass(listWaitingFiles)
      await load()
    })
  return { snapshot, error, running, load, clear, maintain }
}

function Snapshot(snapshot: LongFileDebugSnapshot) {
  const { attachmentCount, parentCount, chunkCount, vectorIndexNames, statusCounts, recentAttachments } = snapshot
  return (
    <>
      <Section title="Metadata Database">
        <Database path={snapshot.dbPath} size={snapshot.dbSizeBytes} />
      </Section>
      <Section title="Vector Database">
        <Database path={snapshot.vectorDbPath} size={snapshot.vectorDbSizeBytes} />
      </Section>
      <Section title="Counts">
        <div className="flex flex-wrap gap-2">
          <Mark>attachments {attachmentCount}</Mark>
          <Mark>parents {parentCount}</Mark>
          <Mark>chunks {chunkCount}</Mark>
          <Mark>vector indexes {vectorIndexNames.length}</Mark>
        </div>
      </Section>
      <Section title="Status">
        <div className="flex flex-wrap gap-2">
          {STATUSES.map(([status, tone]) => (
            <Mark key={status} tone={tone}>
              {status} {statusCounts[status]}
            </Mark>
          ))}
        </div>
      </Section>
      <Section title="Vector Index Names">
        <CodeBlock>{vectorIndexNames.join('\n') || '(none)'}</CodeBlock>
      </Section>
      <Section title="Recent Attachments">
        <RecentAttachments attachments={recentAttachments} />
      </Section>
    </>
  )
}

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="flex flex-col gap-2">
    <h2 className="text-base font-semibold">{title}</h2>
    {children}
  </section>
)

const Database = ({ path, size }: { path: string; size: number }) => (
  <>
    <CodeBlock>{path}</CodeBlock>
    <p>Size: {size.toLocaleString()} bytes</p>
  </>
)

const CodeBlock = ({ children }: { children: string }) => (
  <pre className="rounded-md bg-background-secondary px-3 py-2 font-mono text-xs whitespace-pre-wrap select-text wrap-anywhere">
    {children}
  </pre>
)
