/*
 * Draws a labelled slider from min to max with a single mark, which stands at the number given by
 * the row and shows that number as its text. It keeps no state of its own: the value comes in and
 * changes go out through onChange.
 */
import type { SliderControl } from '../../../core/settings/setting-row'
import { LazySlider } from '../controls/lazy-slider'
import { SettingLabel } from '../controls/setting-label'

interface SliderSettingProps extends SliderControl {
  label: string
  value: number
  onChange: (value: number) => void
}

export function SliderSetting({ label, value, min, max, mark, onChange }: SliderSettingProps) {
  return (
    <div className="flex max-w-xs flex-col gap-1 pb-5">
      <SettingLabel label={label} />
      <LazySlider thumbLabel={label} {...{ min, max, value, onChange }} marks={[{ value: mark, label: mark }]} />
    </div>
  )
}
