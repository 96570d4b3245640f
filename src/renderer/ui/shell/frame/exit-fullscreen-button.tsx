import { useAtomValue } from 'jotai'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { isFullscreenAtom } from '../../../platform/ui-state/window-state'
import { layers } from '../../render/theme/layers'

/** A strip across the top of a window that fills the screen and has no frame to leave that by. */
export function ExitFullscreenButton() {
  const t = useTranslate()
  if (!useAtomValue(isFullscreenAtom)) return null
  return (
    <button
      type="button"
      aria-label={t('Exit fullscreen')}
      title={t('Exit fullscreen')}
      className="fixed inset-x-0 top-0 h-3 cursor-pointer hover:bg-wash-brand focus-visible:bg-wash-brand"
      style={{ zIndex: layers.dialog - 1 }}
      onClick={() => platform.setFullscreen(false)}
    />
  )
}
