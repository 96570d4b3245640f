import type { CSSProperties } from 'react'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { useHasBackgroundImage } from './use-background-picture'

/** As much of any picture may show through below a text. */
const READABLE = 0.16

/** For the box around the page: lets the picture through, but only as far as texts can be read on it. */
export function useReadablePicture() {
  const opacity = useSettingsStore(settings => settings.backgroundImageOpacity)
  if (!useHasBackgroundImage()) return undefined
  const wash = opacity > READABLE ? 1 - READABLE / opacity : 0
  return { 'data-picture': true, style: { '--picture-wash': wash } as CSSProperties }
}
