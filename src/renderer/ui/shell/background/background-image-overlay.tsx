import type { CSSProperties } from 'react'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { getPictureShare } from '../../render/theme/readable-texts'
import './background.css'
import { toCssPicture } from './picture-address'
import { useBackgroundAddress, useHasBackgroundImage } from './use-background-picture'
import { usePaintedPicture } from './use-painted-picture'

/** The picture behind the page, as strong as people chose, but below texts only as far as they can be read on it. */
export function BackgroundImageOverlay() {
  const address = useBackgroundAddress()
  const opacity = useSettingsStore(settings => settings.backgroundImageOpacity)
  const mode = useUIStore(ui => ui.realTheme)
  const color = useSettingsStore(settings => settings.interfaceColors[mode].backgroundPrimary)
  const isFullWidth = useUIStore(ui => ui.widthFull)
  const readable = getPictureShare(color)
  const painted = usePaintedPicture(address, { color, opacity, readable, isFullWidth })
  if (!useHasBackgroundImage()) return null
  if (address && painted === null) {
    // Only the browser can show it, so all of it is as pale as texts need.
    const style = { '--picture': toCssPicture(address), '--picture-opacity': Math.min(opacity, readable) }
    return <div aria-hidden className="background-picture" data-unread style={style as CSSProperties} />
  }
  const backgroundImage = address && painted ? toCssPicture(painted) : undefined
  return <div aria-hidden className="background-picture" style={{ backgroundImage }} />
}
