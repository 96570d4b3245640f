/*
 * Sets the message count with a slider and a field that share one value. The slider works with
 * positions in MESSAGE_COUNT_OPTIONS, which findPosition and getStop translate from and to counts,
 * while the field works with the count itself. Both report counts through onChange.
 */
import { Slider } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'
import { useDraggedValue } from './lazy-slider'
import { findPosition, MESSAGE_COUNT_OPTIONS, NO_LIMIT } from './message-count-options'
import { NumberField } from './number-field'
import { SettingLabel } from './setting-label'
import { readWhole, useTypedText } from './use-typed-text'

/**
 * Indexing outside the list gives undefined, which then counts as no limit.
 */
const getStop = (position: number) => MESSAGE_COUNT_OPTIONS[position] ?? NO_LIMIT
/**
 * Marks stand at the index and not at the count, so the stops are evenly spaced however far apart
 * their counts are.
 */
const marks = MESSAGE_COUNT_OPTIONS.map((_, value) => ({ value }))

interface MaxContextMessageCountSliderProps {
  value: number
  onChange: (value: number) => void
  inputTestId?: string
}

/** How many earlier messages go to the model: one of the stops, or any number that people type. */
export function MaxContextMessageCountSlider({ value, onChange, inputTestId }: MaxContextMessageCountSliderProps) {
  const t = useTranslate()
  const label = t('Max Message Count in Context')
  const { dragged, slider } = useDraggedValue(findPosition(value), position => onChange(getStop(position)))
  // During a drag this is the stop under the thumb, otherwise the exact value. A typed number that
  // is no stop thus stays readable in the field.
  const count = dragged === undefined ? value : getStop(dragged)
  const shown = count === NO_LIMIT ? t('No Limit') : String(count)
  const { field } = useTypedText(shown, typed => {
    const number = readWhole(typed)
    // Zero is accepted. Text that readWhole can't read and negative numbers are dropped without a
    // report, so the value stays as it was.
    if (number !== undefined && number >= 0) onChange(number)
  })
  return (
    <div className="flex flex-col gap-1">
      <SettingLabel
        label={label}
        help={t(
          'Regulate the volume of historical messages sent to the AI, striking a harmonious balance between depth of comprehension and the efficiency of responses.',
        )}
      />
      <div className="flex items-center gap-3">
        <Slider
          {...slider}
          className="flex-1"
          thumbLabel={label}
          thumbValueText={shown}
          label={shown}
          max={MESSAGE_COUNT_OPTIONS.length - 1}
          marks={marks}
          restrictToMarks
        />
        <NumberField
          {...field}
          words={t('No Limit')}
          width={72}
          styles={{ input: { textAlign: 'center', paddingInline: 4 } }}
          aria-label={label}
          data-testid={inputTestId}
        />
      </div>
    </div>
  )
}
