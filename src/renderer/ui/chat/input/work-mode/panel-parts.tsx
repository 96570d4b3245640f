// Small pieces that several features of the panel are made of.
import { Badge, Button, type ButtonProps, Switch, type SwitchProps } from '@mantine/core'
import { IconPlus } from '@tabler/icons-react'
import { type ReactNode, useId } from 'react'

/** Nothing for none. */
export const Count = ({ value }: { value: number | undefined }) =>
  value ? (
    <Badge size="sm" color="parlane-secondary" className="shrink-0">
      {value}
    </Badge>
  ) : null

interface TagProps {
  color?: 'parlane-brand' | 'parlane-error' | 'parlane-tertiary'
  children: ReactNode
}

/**
 * The auto margin pushes the tag to the far end of its row, and `normal-case` undoes the capitals
 * that a Mantine badge uses by default.
 */
export const Tag = ({ color = 'parlane-brand', children }: TagProps) => (
  <Badge size="sm" color={color} className="ms-auto shrink-0" classNames={{ label: 'normal-case' }}>
    {children}
  </Badge>
)

/**
 * Leaves out size, variant and icon, so that the spread at the end of AddButton can't replace them
 * for callers who keep to the type.
 */
interface AddButtonProps extends Pick<ButtonProps, 'className' | 'disabled'> {
  onClick: () => void
  children: ReactNode
}

/** Leads from an empty page to where people get what it lists. */
export const AddButton = (button: AddButtonProps) => (
  <Button fullWidth size="compact-sm" variant="light" leftSection={<IconPlus size={16} />} {...button} />
)

interface SwitchRowProps extends Pick<SwitchProps, 'checked' | 'disabled'> {
  label: string
  text: string
  /**
   * Gets the new state, not the event.
   */
  onChange: (isOn: boolean) => void
}

/**
 * Holds no state of its own: the switch shows `checked`, so the caller has to pass the new value
 * back after `onChange`.
 */
export function SwitchRow({ label, text, checked, disabled, onChange }: SwitchRowProps) {
  // Differs for each row, so that `aria-describedby` finds this row's text when several rows are
  // shown.
  const textId = useId()
  return (
    <div className="flex items-start gap-3 p-2">
      <div className="min-w-0 flex-1">
        <p className={disabled ? 'text-tint-tertiary' : undefined}>{label}</p>
        <p id={textId} className="text-xs text-tint-tertiary">
          {text}
        </p>
      </div>
      <Switch
        aria-label={label}
        aria-describedby={textId}
        checked={checked}
        disabled={disabled}
        onChange={event => onChange(event.currentTarget.checked)}
      />
    </div>
  )
}
