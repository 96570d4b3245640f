/*
 * Shows a role as avatar and translated name. With a change handler both become a button that
 * opens a menu of roles, and the pick is handed to that handler. No role is kept here, so the
 * display changes once the caller passes another one.
 */
import { Menu } from '@mantine/core'
import { IconChevronDown } from '@tabler/icons-react'
import type { MessageRole } from '../../../../../shared/session/message'
import { useTranslate } from '../../../../locales/translate'
import { Avatar } from '../../../render/avatar/avatar'

/**
 * There is no name for "tool", which is why such a message shows its avatar alone.
 */
const names = { system: 'System', assistant: 'Assistant', user: 'User' } as const
const row = 'flex items-center gap-2'
/**
 * A message can have the role "tool", but nobody can pick it.
 */
const choices = ['system', 'assistant', 'user'] as const

interface RoleMenuProps {
  role: MessageRole
  /** Without it the role is only shown. */
  onChange?: (role: MessageRole) => void
}

/** Who says a message. */
export function RoleMenu({ role, onChange }: RoleMenuProps) {
  const t = useTranslate()
  const current = (
    <>
      <Avatar role={role} />
      {role !== 'tool' && t(names[role])}
    </>
  )
  if (!onChange) return <span className={row}>{current}</span>
  return (
    <Menu position="bottom-start">
      <Menu.Target>
        <button type="button" className={`${row} self-start rounded-md pe-2 hover:bg-background-hover`}>
          {current}
          <IconChevronDown size={16} aria-hidden />
        </button>
      </Menu.Target>
      <Menu.Dropdown>
        {choices.map(choice => (
          <Menu.Item key={choice} onClick={() => onChange(choice)}>
            <span className={row}>
              <Avatar role={choice} />
              {t(names[choice])}
            </span>
          </Menu.Item>
        ))}
      </Menu.Dropdown>
    </Menu>
  )
}
