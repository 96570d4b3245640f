/*
 * Draws the entries as a drop-down at the child that opens it. Whether it is open is held here or
 * by the owner, and both ways run through the same setter, as does the closing under a dialog.
 * Plain entries close the menu at once; those with a double check keep it open until their action
 * has ended.
 */
import { Menu } from '@mantine/core'
import { useUncontrolled } from '@mantine/hooks'
import { useCloseUnderDialogs } from '../open-dialogs'
import { type ActionMenuProps, DANGER } from './action-menu-items'
import { DoubleCheckEntry, type EntryProps, keepInside, MenuEntries, PlainEntry } from './menu-entries'
import { useMenuAction } from './use-menu-action'

export function DesktopActionMenu({
  children,
  items,
  opened,
  onChange,
  position = 'bottom-start',
  contentTestId,
}: ActionMenuProps) {
  // With `opened` given, `setOpen` merely reports to `onChange`, and the owner decides; without it
  // the menu keeps its own state and starts closed.
  const [isOpen, setOpen] = useUncontrolled({ value: opened, finalValue: false, onChange })
  useCloseUnderDialogs(isOpen, () => setOpen(false))
  return (
    <Menu opened={isOpen} onChange={setOpen} position={position}>
      <Menu.Target>{children}</Menu.Target>
      <Menu.Dropdown miw={150} data-testid={contentTestId} {...keepInside}>
        <MenuEntries
          items={items}
          close={() => setOpen(false)}
          Plain={PlainMenuItem}
          DoubleCheck={DoubleCheckMenuItem}
        />
      </Menu.Dropdown>
    </Menu>
  )
}

function PlainMenuItem({ item, close }: EntryProps) {
  const { run } = useMenuAction(item)
  return (
    <PlainEntry
      item={item}
      disabled={item.disabled}
      onClick={event => {
        // Not awaited: the menu goes while the action may still run. A failure doesn't get lost,
        // since `run` logs it.
        void run(event)
        close()
      }}
    />
  )
}

export function DoubleCheckMenuItem(props: EntryProps) {
  return <DoubleCheckEntry {...props} color={props.item.color ?? DANGER} />
}
