/*
 * Shows a written page in a large dialog and decides whether its code may reach the web. useWeb
 * first asks about the session; until that is answered no frame is drawn, so the code cannot run
 * under the wrong rule. The Artifact frame reports back when a page that is cut off tried to load
 * something, and a line below it then offers to let it. From here the page can also be loaded
 * anew, opened outside or handed on to the publishing dialog.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button } from '@mantine/core'
import {
  IconArrowsMaximize,
  IconArrowsMinimize,
  IconExternalLink,
  IconRefresh,
  IconWorldUpload,
} from '@tabler/icons-react'
import { useCallback, useEffect, useState } from 'react'
import { mayFollowOthers } from '../../../agent/tools/approval/request-approval'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { openDialog, removeDialog } from '../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { Artifact } from './artifact'
import { readSandboxHtml } from './read-sandbox-html'
import type { ArtifactPreviewProperties } from './register-artifact-preview'

const log = getLogger('artifacts')

/** A text of others can have had the model write what it knows into the page, and nobody reads all of the code. */
function useWeb(sessionId: string | undefined) {
  // Three states: undefined while the answer is awaited, then true or false. Without a session
  // there is nothing to ask, so it begins as true; with "s1" it begins as undefined.
  const [isOpen, setOpen] = useState<boolean | undefined>(sessionId === undefined || undefined)
  const [isMissed, setMissed] = useState(false)
  useEffect(() => {
    // The answer is turned round: a session that may follow others has its page cut off, any other
    // is open at once.
    if (sessionId) void mayFollowOthers(sessionId).then(mayFollow => setOpen(!mayFollow))
  }, [sessionId])
  // Kept the same between renders, as Artifact ties its message listener anew whenever this
  // function changes.
  const miss = useCallback(() => setMissed(true), [])
  // Once the web is open the hint goes by itself, though isMissed stays true.
  return { isOpen, isMissed: isMissed && !isOpen, miss, open: () => setOpen(true) }
}

/** A page that a model has written, in large. */
export const ArtifactPreview = createFreshDialog((properties: ArtifactPreviewProperties) => {
  const { htmlCode, previewUrl, sandboxPath, uniqueId, sessionId } = properties
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  // Only the change counts, not the number: it is part of the key of the frame, so going from 0 to
  // 1 throws the old frame away and runs the page from its start.
  const [reloadSign, setReloadSign] = useState(0)
  const [isFullScreen, setFullScreen] = useState(false)
  const [isReading, setReading] = useState(false)
  // A page served from its own address is shown without being cut off, so the session is not asked
  // about.
  const web = useWeb(previewUrl ? undefined : sessionId)
  const publish = async () => {
    setReading(true)
    try {
      // Code at hand comes first. The file is read only when the code is blank and a path is
      // known: with "  " and a path the file is published, with "<p>" the code is, whatever the
      // path.
      const html = htmlCode.trim() || !sandboxPath ? htmlCode : await readSandboxHtml(sandboxPath)
      // The ids go along so that the next dialog can find the pages already published from here.
      // It is not awaited, so the button stops loading while that dialog is still open.
      void openDialog('loftwell-publish', { html, uniqueId, sessionId })
    } catch (error) {
      // A failed read opens no publishing dialog: the reason goes to the log, and people see a
      // short notice.
      log.error('The page could not be read:', error)
      toastActions.add(t('File no longer available'))
    } finally {
      setReading(false)
    }
  }
  // Settles the promise of whoever opened the dialog and starts the fading. The dialog is taken
  // away only when the transition has ended, or it would vanish at once.
  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={close}
      onExitTransitionEnd={() => removeDialog(modal)}
      title={t('Preview')}
      size="min(72rem, 92vw)"
      fullScreen={isFullScreen}
    >
      <div className={isFullScreen ? 'h-[calc(100dvh-9rem)]' : 'h-[65dvh]'}>
        {web.isOpen !== undefined && (
          <Artifact
            htmlCode={htmlCode}
            previewUrl={previewUrl}
            reloadSign={reloadSign}
            isCutOff={!web.isOpen}
            onMissesWeb={web.miss}
            className="h-full rounded-md"
          />
        )}
      </div>
      {web.isMissed && (
        <p role="status" className="flex flex-wrap items-center justify-between gap-2 pt-2">
          {t('The page is kept from the web, as it could tell others what it holds.')}
          <Button size="compact-sm" variant="default" onClick={web.open}>
            {t('Let it load from the web')}
          </Button>
        </p>
      )}
      <AdaptiveModal.Actions>
        <Button
          variant="default"
          leftSection={<IconRefresh size={16} />}
          onClick={() => setReloadSign(sign => sign + 1)}
        >
          {t('Refresh')}
        </Button>
        {!isSmall && (
          <Button
            variant="default"
            leftSection={isFullScreen ? <IconArrowsMinimize size={16} /> : <IconArrowsMaximize size={16} />}
            onClick={() => setFullScreen(!isFullScreen)}
          >
            {isFullScreen ? t('Exit fullscreen') : t('Fullscreen')}
          </Button>
        )}
        {previewUrl && (
          <Button
            variant="default"
            leftSection={<IconExternalLink size={16} />}
            onClick={() => void platform.openLink(previewUrl)}
          >
            {t('Open in Browser')}
          </Button>
        )}
        {(htmlCode.trim() || sandboxPath) && (
          <Button
            variant="default"
            leftSection={<IconWorldUpload size={16} />}
            loading={isReading}
            onClick={() => void publish()}
          >
            {t('Publish Webpage')}
          </Button>
        )}
        <AdaptiveModal.CloseButton onClick={close} />
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})
