/*
 * A button with the current keys that opens a menu of the keys to choose from. The parent owns the
 * value: a click only reports the option, and button and check mark change when the new value
 * comes back in.
 */
import { Button, Menu } from '@mantine/core'
import { IconCheck, IconChevronDown } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { formatKey } from './format-key'
import { ShortcutText } from './shortcut-text'

interface ShortcutSelectProps<Shortcut extends string> {
  /** What the keys do, for screen readers. */
  label: string
  /**
   * They serve as React keys too, so none may occur twice.
   */
  options: readonly Shortcut[]
  value: Shortcut
  /**
   * Also called when people pick the option that is already in use.
   */
  onSelect: (shortcut: Shortcut) => void
  /**
   * Comes from the parent, as only it knows the keys of the other actions.
   */
  isConflict: boolean
}

/** The keys of an action, with a list of others. */
export function ShortcutSelect<Shortcut extends string>(props: ShortcutSelectProps<Shortcut>) {
  const { label, options, value, onSelect, isConflict } = props
  const t = useTranslate()
  // The label of the button replaces its content for screen readers, so the keys are named here
  // once more: "mod+Enter" on Windows becomes "Ctrl ⏎".
  const keys = value ? value.split('+').map(key => formatKey(key)) : [t('None')]
  return (
    <Menu position="bottom-end">
      <Menu.Target>
        <Button
          variant="default"
          aria-label={t('{{label}}: {{value}}', { label, value: keys.join(' ') })}
          rightSection={<IconChevronDown size={16} />}
        >
          <ShortcutText shortcut={value} isConflict={isConflict} className="flex-nowrap" />
        </Button>
      </Menu.Target>
      <Menu.Dropdown>
        {options.map(option => (
          <Menu.Item
            key={option}
            aria-current={option === value || undefined}
            rightSection={option === value && <IconCheck size={16} aria-hidden />}
            onClick={() => onSelect(option)}
          >
            <ShortcutText shortcut={option} />
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}
