/*
 * Shows a small alert at the bottom of the window when the settings dialog has failed, with a
 * button that tries again.
 */
import { Button } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import type { ErrorFallbackProps } from '../../render/frame/error-boundary'
import { layers } from '../../render/theme/layers'

/**
 * Takes only the retry from the boundary; the error itself is not shown here.
 */
export function SettingsModalErrorFallback({ retry }: Pick<ErrorFallbackProps, 'retry'>) {
  const t = useTranslate()
  return (
    <div className="fixed inset-x-4 bottom-6 flex justify-center" style={{ zIndex: layers.notice }}>
      <div
        role="alert"
        className="flex items-center gap-3 rounded-[0.75rem] border border-line bg-background-raised py-2 ps-4 pe-2 shadow-md"
      >
        {t('Settings failed to load')}
        <Button size="compact-sm" onClick={retry}>
          {t('Try Again')}
        </Button>
      </div>
    </div>
  )
}
