import { ActionIcon, type TextInputProps } from '@mantine/core'
import { IconChevronDown, IconChevronUp } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { ClearButton } from './clear-button'
import { NumberField } from './number-field'
import { readDecimal, readWhole, useTypedText } from './use-typed-text'

interface LazyNumberInputProps {
  /** What the number is, for screen readers. */
  label: string
  value: number | undefined
  /** Without a number when it is cleared. */
  onChange: (value?: number) => void
  min?: number
  max?: number
  step?: number
  allowDecimal?: boolean
  /** Shows "1,050,000", for whole numbers that are long. */
  isGrouped?: boolean
  placeholder?: string
  size?: TextInputProps['size']
  /** Of the field, in pixels. */
  width?: number
  disabled?: boolean
  /** Without the buttons that count up and down. */
  hideControls?: boolean
  inputTestId?: string
}

/** A number that may be absent. What people type counts when they leave the field, and is brought within the limits. */
export function LazyNumberInput(props: LazyNumberInputProps) {
  const { label, value, onChange, min = Number.NEGATIVE_INFINITY, max = Number.POSITIVE_INFINITY, step = 1 } = props
  const t = useTranslate()
  const {
    allowDecimal = true,
    isGrouped = false,
    placeholder = t('Not set'),
    size,
    width = 64,
    disabled = false,
    hideControls = false,
  } = props
  const choose = (chosen: number) => onChange(Math.min(Math.max(chosen, min), max))
  const shown = isGrouped ? value?.toLocaleString('en-US') : value
  const { field, isTyping } = useTypedText(String(shown ?? ''), typed => {
    if (!typed) return onChange()
    const number = allowDecimal ? readDecimal(typed) : readWhole(typed)
    if (number !== undefined) choose(number)
  })
  const button = { size: 'sm', disabled } as const
  return (
    <div className="flex items-center gap-0.5">
      <NumberField
        {...field}
        words={placeholder}
        width={width}
        size={size}
        inputMode={allowDecimal ? 'decimal' : 'numeric'}
        aria-label={label}
        placeholder={placeholder}
        disabled={disabled}
        data-testid={props.inputTestId}
        rightSection={value !== undefined && !isTyping && !disabled && <ClearButton onClick={() => onChange()} />}
      />
      {!hideControls && (
        <>
          <ActionIcon
            {...button}
            aria-label={t('Decrease')}
            onClick={() => choose((value ?? (props.max ?? 0) + step) - step)}
          >
            <IconChevronDown size={16} />
          </ActionIcon>
          <ActionIcon
            {...button}
            aria-label={t('Increase')}
            onClick={() => choose((value ?? (props.min ?? 0) - step) + step)}
          >
            <IconChevronUp size={16} />
          </ActionIcon>
        </>
      )}
    </div>
  )
}
