/*
 * Draws a button that has the file of a link kept with the chat and then exports the kept copy
 * through a save dialog. One state leads through this: only a click in idle starts anything, an
 * export that fails returns to idle with its error shown, and a file that is found nowhere, or a
 * call that throws, ends in unavailable.
 */
import { Loader } from '@mantine/core'
import { IconFileDownload } from '@tabler/icons-react'
import { type MouseEvent, type ReactNode, useEffect, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { trackEvent } from '../../../../platform/analytics/track-event'
import { platform } from '../../../../platform/desktop/platform'
import { getLogger } from '../../../../platform/logging/logger'
import { AppTooltip } from '../../components/app-tooltip'
import type { SandboxLinkTarget } from './sandbox-link'
import './sandbox-file-link.css'

const log = getLogger('sandbox-links')

/** The main process says so when people have closed the dialog without saving. */
const CANCELLED = 'Save dialog cancelled'

/** The links that were counted, as they are drawn anew when people scroll. */
const counted = new Set<string>()

interface SandboxFileLinkProps {
  target: SandboxLinkTarget
  sessionId?: string
  children?: ReactNode
}

/** A link of a model to a file that it has made: a click saves the file. */
export function SandboxFileLink({ target, sessionId, children }: SandboxFileLinkProps) {
  const t = useTranslate()
  const [state, setState] = useState<'idle' | 'saving' | 'unavailable'>('idle')
  const [error, setError] = useState('')
  const isGone = state === 'unavailable'
  const link = `${sessionId ?? ''}:${target.rawPath}`
  // The key joins chat and path, so the same path in another chat counts for itself.
  useEffect(() => {
    if (!counted.has(link)) trackEvent('sandbox_dead_link', 'shown')
    counted.add(link)
  }, [link])
  const giveUp = () => {
    trackEvent('sandbox_dead_link', 'rescue_failed')
    setState('unavailable')
  }

  const save = async (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
    // The button is only marked with aria-disabled, which stops no click, so clicks while saving
    // or after giving up end here.
    if (state !== 'idle') return
    setState('saving')
    setError('')
    try {
      // Without a chat there is nothing to keep the file with, so this gives up at once.
      const path = sessionId && (await findFile(target, sessionId))
      if (!path) return giveUp()
      const saved = await platform.sandboxExportFile({ sandboxPath: path, suggestedName: target.fileName })
      // Closing the dialog counts as a success, since the file was there to be saved.
      const isRescued = saved.success || saved.error === CANCELLED
      trackEvent('sandbox_dead_link', isRescued ? 'rescue_success' : 'rescue_failed')
      if (!isRescued) setError(saved.error || t('Export failed'))
      setState('idle')
    } catch (failure) {
      log.error('Failed to rescue sandbox file link:', failure)
      giveUp()
    }
  }

  return (
    <AppTooltip label={isGone ? t('File no longer available') : target.rawPath}>
      <button type="button" className="sandbox-file-link" aria-disabled={isGone || undefined} onClick={save}>
        {state === 'saving' ? <Loader size={14} /> : <IconFileDownload size={16} aria-hidden />}
        <span className="truncate">{children || target.fileName}</span>
        {isGone && <span>({t('File no longer available')})</span>}
        {error && <span className="text-tint-error">({error})</span>}
      </button>
    </AppTooltip>
  )
}

/** Keeps the file with the chat, and gives the place where it lies from then on. */
async function findFile({ sandboxPathCandidates }: SandboxLinkTarget, sessionId: string) {
  // In turn, so that nothing more is kept once one place has worked. A call that throws counts as
  // a miss, and the next place is tried.
  for (const sandboxPath of sandboxPathCandidates) {
    const kept = await platform.sandboxPersistArtifact({ sandboxPath, sessionId }).catch(() => null)
    if (kept?.success) return kept.artifactPath
  }
  return undefined
}
