import { Menu } from '@mantine/core'
import { IconCheck } from '@tabler/icons-react'
import type { ComponentType, MouseEvent, SyntheticEvent } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { type ActionMenuAction, type ActionMenuItem, DANGER, doubleCheckOf } from './action-menu-items'
import { useArmed, useMenuAction } from './use-menu-action'

export interface EntryProps {
  item: ActionMenuAction
  close: () => void
}

/** Dividers, and each action as the entry that the menu draws for its kind. */
export function MenuEntries(props: {
  items: readonly ActionMenuItem[]
  close: () => void
  Plain: ComponentType<EntryProps>
  DoubleCheck: ComponentType<EntryProps>
}) {
  return props.items.map((item, index) => {
    // biome-ignore lint/suspicious/noArrayIndexKey: a divider is nothing but its place
    if (item.divider) return <Menu.Divider key={index} />
    const Entry = item.doubleCheck ? props.DoubleCheck : props.Plain
    return <Entry key={item.text} item={item} close={props.close} />
  })
}

export function DoubleCheckEntry({ item, close, color, patience }: EntryProps & { color?: string; patience?: number }) {
  const t = useTranslate()
  const { running, run } = useMenuAction(item)
  const [armed, setArmed] = useArmed(patience)
  const check = doubleCheckOf(item) ?? {}
  const confirm = async (event: MouseEvent) => {
    // The timer must not make an entry look idle whose action still runs.
    setArmed(false)
    await run(event)
    close()
  }
  const asking = armed || running
  const Icon = asking ? (check.icon ?? IconCheck) : item.icon
  return (
    <Menu.Item
      closeMenuOnClick={false}
      disabled={item.disabled || running}
      color={asking ? (check.color ?? item.color ?? DANGER) : color}
      leftSection={Icon && <Icon size={16} />}
      data-testid={asking ? (item.confirmTestId ?? item.testId) : item.testId}
      onClick={event => (armed ? confirm(event) : setArmed(true))}
    >
      {/* The focus stays where it is, so a screen reader has to be told. */}
      <span aria-live="polite">{asking ? (check.text ?? t('Confirm?')) : item.text}</span>
    </Menu.Item>
  )
}

export function PlainEntry({
  item,
  disabled,
  onClick,
}: {
  item: ActionMenuAction
  disabled?: boolean
  onClick: (event: MouseEvent) => void
}) {
  const Icon = item.icon
  return (
    <Menu.Item
      closeMenuOnClick={false}
      disabled={disabled}
      color={item.color}
      leftSection={Icon && <Icon size={16} />}
      data-testid={item.testId}
      onClick={onClick}
    >
      {item.text}
    </Menu.Item>
  )
}

const stop = (event: SyntheticEvent) => event.stopPropagation()

/** What is clicked in a menu is not meant for the row or the sortable list that the menu belongs to. */
export const keepInside = {
  onClick: stop,
  onContextMenu: stop,
  onMouseDown: stop,
  onPointerDown: stop,
  onTouchStart: stop,
}
