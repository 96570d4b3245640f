/*
 * Draws one preset as a button on a half-transparent coat of its brand colour. The label is black
 * or white, whichever is picked for the colour that results over the page.
 */
import { UnstyledButton } from '@mantine/core'
import type { InterfaceColorPreset } from '../../../../../shared/settings/interface-colors'
import {
  type InterfaceColorMode,
  resolveInterfaceBrandColor,
  withColorOpacity,
} from '../../../../../shared/settings/interface-colors'
import { BLACK, getStrongestText, paintOver, toRgb } from '../../../render/theme/contrast'

interface PresetButtonProps {
  label: string
  preset: InterfaceColorPreset
  /**
   * Picks which of the preset's colour sets gives the brand.
   */
  mode: InterfaceColorMode
  /** The colour of the page below it. */
  page: string
  /**
   * Goes into `aria-pressed`, which tells assistive technology and also switches on the outline.
   */
  isChosen: boolean
  onClick: () => void
}

/**
 * Used for both the background and the choice of text, which must agree. At 0.6, a channel of 0
 * over a page of 255 shows as 102.
 */
const OPACITY = 0.6

/** Shows a preset's strongest colour. */
export function PresetButton({ label, preset, mode, page, isChosen, onClick }: PresetButtonProps) {
  const brand = resolveInterfaceBrandColor(preset.colors[mode].brand, mode)
  // The text is chosen against the blend, not the bare brand, because the page shines through and
  // can change which text reads better.
  const text = getStrongestText(paintOver(toRgb(page), toRgb(brand), OPACITY))
  return (
    <UnstyledButton
      aria-pressed={isChosen}
      className="max-w-full truncate rounded-md px-3 py-1.5 text-sm outline-offset-2 aria-pressed:outline-2 aria-pressed:outline-tint-brand"
      style={{ background: withColorOpacity(brand, OPACITY), color: text === BLACK ? '#000000' : '#ffffff' }}
      onClick={onClick}
    >
      {label}
    </UnstyledButton>
  )
}
