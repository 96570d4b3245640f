import type { CSSProperties } from 'react'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import './background.css'
import { useBackgroundPicture } from './use-background-picture'

/** The picture behind the page. Paint alone, without a layer of its own: one would cost frames while people scroll. */
export function BackgroundImageOverlay() {
  const picture = useBackgroundPicture()
  const opacity = useSettingsStore(settings => settings.backgroundImageOpacity)
  if (!picture) return null
  const style = { '--picture': picture, '--picture-opacity': opacity } as CSSProperties
  return <div aria-hidden className="background-picture" style={style} />
}
