import NiceModal, { useModal } from '@ebay/nice-modal-react'
import { Button } from '@mantine/core'
import { IconArrowsMaximize, IconArrowsMinimize, IconExternalLink, IconRefresh } from '@tabler/icons-react'
import { useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { Artifact } from './artifact'
import type { ArtifactPreviewProperties } from './register-artifact-preview'

/** A page that a model has written, in large. */
export const ArtifactPreview = NiceModal.create(({ htmlCode, previewUrl }: ArtifactPreviewProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  const [reloadSign, setReloadSign] = useState(0)
  const [isFullScreen, setFullScreen] = useState(false)
  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  return (
    <AdaptiveModal
      opened={modal.visible}
      onClose={close}
      onExitTransitionEnd={modal.remove}
      title={t('Preview')}
      size="min(72rem, 92vw)"
      fullScreen={isFullScreen}
    >
      <Artifact
        htmlCode={htmlCode}
        previewUrl={previewUrl}
        reloadSign={reloadSign}
        className={`rounded-md ${isFullScreen ? 'h-[calc(100dvh-9rem)]' : 'h-[65dvh]'}`}
      />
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
        <AdaptiveModal.CloseButton onClick={close} />
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
})
