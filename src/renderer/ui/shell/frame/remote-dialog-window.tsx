/*
 * Asks the hosted service for an announcement and shows it as Markdown in a dialog, with a button
 * for each link that came with it. The check runs from an effect, fills the announcement and only
 * then opens the dialog. A failed check is logged and disturbs nobody; the next one comes with the
 * timer.
 */
import { Button } from '@mantine/core'
import { lazy, Suspense, useEffect, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { type Announcement, getDialogConfig } from '../../../models/hosted/remote-config'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { getLanguage } from '../../../platform/settings/current-settings'
import { AdaptiveModal } from '../../render/components/adaptive-modal'

/**
 * Loaded when first drawn. React's lazy wants a default export, so the named one is wrapped as
 * such.
 */
const Markdown = lazy(async () => ({ default: (await import('../../render/markdown/markdown')).Markdown }))

const DAY = 24 * 3_600_000
/** Of builds that are still being worked on. */
const DEVELOPMENT_VERSION = '0.0.1'

const logger = getLogger('remote-dialog')

/** What the hosted service wants to tell the people of this installation: at the start, and once a day after it. */
export function RemoteDialogWindow() {
  const t = useTranslate()
  const [announcement, setAnnouncement] = useState<Announcement>()
  const [isOpen, setOpen] = useState(false)

  // The first check waits for an idle moment, but no longer than ten seconds. The daily timer
  // counts from mounting, not from that check.
  useEffect(() => {
    const check = async () => {
      try {
        const [{ uuid }, version] = await Promise.all([platform.getConfig(), platform.getVersion()])
        if (version === DEVELOPMENT_VERSION) return
        // The language is read anew at each check, so a change since the last one counts.
        const news = await getDialogConfig({ uuid, language: getLanguage(), version })
        // Without news the state is left alone, and a dialog that is still open keeps its text.
        if (!news) return
        setAnnouncement(news)
        setOpen(true)
        trackingEvent('remote_dialog_window')
      } catch (error) {
        logger.error('Failed to check remote dialog:', error)
      }
    }
    // The first screen comes first.
    const first = requestIdleCallback(check, { timeout: 10_000 })
    const timer = setInterval(check, DAY)
    return () => {
      cancelIdleCallback(first)
      clearInterval(timer)
    }
  }, [])

  // Only the flag changes; the announcement stays until another one replaces it.
  const close = () => setOpen(false)
  return (
    <AdaptiveModal opened={isOpen} onClose={close} onlyButtonsClose centered label="ParlaneAI" withCloseButton={false}>
      <Suspense>
        <Markdown>{announcement?.markdown ?? ''}</Markdown>
      </Suspense>
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={close}>{t('Cancel')}</AdaptiveModal.CloseButton>
        {announcement?.buttons.map(({ label, url }) => (
          <Button key={`${label} ${url}`} onClick={() => platform.openLink(url)}>
            {label}
          </Button>
        ))}
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}
