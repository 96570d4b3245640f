import { Slider } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import { ClearButton } from './clear-button'
import { useDraggedValue } from './lazy-slider'
import { NumberField } from './number-field'
import { readDecimal, useTypedText } from './use-typed-text'

interface SliderWithInputProps {
  /** What the number is, for screen readers. */
  label: string
  value: number | undefined
  /** Without a number when it is cleared. */
  onChange: (value?: number) => void
  min?: number
  max?: number
  step?: number
  /** Stands behind the number, which then can't be cleared. */
  suffix?: string
  inputTestId?: string
}

/** A number to drag or to type; one outside of the limits is not taken. */
export function SliderWithInput(props: SliderWithInputProps) {
  const { label, value, onChange, min = 0, max = 1, step = 0.01, suffix, inputTestId } = props
  const t = useTranslate()
  const { dragged, slider } = useDraggedValue(value ?? 0, onChange)
  const shown = dragged ?? value
  const { field, isTyping } = useTypedText(shown === undefined ? '' : String(shown), typed => {
    const number = readDecimal(typed)
    if (number !== undefined && number >= min && number <= max) onChange(number)
  })
  const canClear = shown !== undefined && !isTyping
  return (
    <div className="flex items-center gap-3">
      <Slider {...slider} className="flex-1" thumbLabel={label} label={null} min={min} max={max} step={step} />
      <NumberField
        {...field}
        words={t('Not set')}
        width={72}
        inputMode="decimal"
        aria-label={label}
        placeholder={t('Not set')}
        data-testid={inputTestId}
        rightSection={suffix ?? (canClear && <ClearButton onClick={() => onChange()} />)}
      />
    </div>
  )
}
