/*
 * Renders a select that, on a small screen, shows only the field of the kit's component and lists
 * the options in a bottom sheet. The data is first brought into one plain form, which feeds both
 * the field and the buttons in the sheet. When the field asks to open its dropdown, the sheet
 * opens instead; a tap on an option there sets the choice, tells the caller and closes the sheet.
 */
import { Select, type SelectProps } from '@mantine/core'
import { useUncontrolled } from '@mantine/hooks'
import { IconCheck } from '@tabler/icons-react'
import { useState } from 'react'
import { useIsSmallScreen } from '../theme/screen-size'
import { BottomSheet } from './bottom-sheet'

/** The kit's select; on a small screen its options come from below, large enough for a thumb. */
export function AdaptiveSelect(props: SelectProps) {
  return useIsSmallScreen() ? <SheetSelect {...props} /> : <Select {...props} />
}

function SheetSelect({ value, defaultValue, onChange, data, ...props }: SelectProps) {
  const options = optionsOf(data)
  const [opened, setOpened] = useState(false)
  // With a value given, the caller owns the choice and choose changes nothing here; otherwise it
  // starts from defaultValue, or null. The hook isn't given onChange, because callers also expect
  // the option as second argument: the click handler passes both.
  const [chosen, choose] = useUncontrolled<string | null>({ value, defaultValue, finalValue: null })
  const label = typeof props.label === 'string' ? props.label : props['aria-label']
  return (
    <>
      <Select {...props} data={options} value={chosen} dropdownOpened={false} onDropdownOpen={() => setOpened(true)} />
      <BottomSheet
        opened={opened}
        onClose={() => setOpened(false)}
        maxHeight={80}
        label={label}
        title={props.label && <span className="block text-center text-xs">{props.label}</span>}
      >
        {options.map(option => (
          <button
            key={option.value}
            type="button"
            disabled={option.disabled}
            aria-current={option.value === chosen || undefined}
            className="flex min-h-11 shrink-0 items-center gap-2 rounded-md px-3 text-start -outline-offset-2 hover:bg-background-hover disabled:opacity-50 aria-[current]:bg-background-selected"
            onClick={() => {
              choose(option.value)
              onChange?.(option.value, option)
              setOpened(false)
            }}
          >
            <span className="min-w-0 flex-1 wrap-anywhere">{option.label}</span>
            {option.value === chosen && <IconCheck size={18} className="text-tint-brand" aria-hidden />}
          </button>
        ))}
      </BottomSheet>
    </>
  )
}

interface Option {
  value: string
  label: string
  disabled?: boolean
}

/**
 * The text 'a' becomes { value: 'a', label: 'a' }, and no data gives an empty list.
 */
function optionsOf(data: SelectProps['data']): Option[] {
  return (data ?? []).flatMap(option => {
    if (typeof option === 'string') return { value: option, label: option }
    return 'value' in option && 'label' in option ? option : []
  })
}
