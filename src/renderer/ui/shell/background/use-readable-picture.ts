import type { CSSProperties } from 'react'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { getPictureShare } from '../../render/theme/readable-texts'
import { useHasBackgroundImage } from './use-background-picture'

/** For the box around the page: lets the picture through, but below texts only as far as they can be read on it. */
export function useReadablePicture() {
  const opacity = useSettingsStore(settings => settings.backgroundImageOpacity)
  const mode = useUIStore(ui => ui.realTheme)
  const page = useSettingsStore(settings => settings.interfaceColors[mode].backgroundPrimary)
  if (!useHasBackgroundImage()) return undefined
  const share = getPictureShare(page)
  const wash = opacity > share ? 1 - share / opacity : 0
  return { 'data-picture': true, style: { '--picture-wash': wash } as CSSProperties }
}
