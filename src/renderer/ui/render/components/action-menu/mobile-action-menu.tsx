/*
 * Shows the entries as large buttons in a sheet from below. An entry with a double check opens a
 * second sheet over the first, and both close when its action has ended. Clicks are kept within
 * the sheets, so that what the menu belongs to doesn't react to them. As in the drop-down, the
 * open state belongs to the owner when `opened` is given.
 */
import { useUncontrolled } from '@mantine/hooks'
import { IconCheck } from '@tabler/icons-react'
import { type ComponentType, cloneElement, type MouseEvent, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { BottomSheet } from '../bottom-sheet'
import { type ActionMenuProps, DANGER, doubleCheckOf } from './action-menu-items'
import { type EntryProps, keepInside } from './menu-entries'
import { useMenuAction } from './use-menu-action'

interface MobileActionMenuProps extends ActionMenuProps {
  /** "manual" leaves the child alone: only `opened` opens the sheet. */
  trigger?: 'click' | 'manual'
}

/**
 * With "click" the child is cloned to get a handler, so it has to pass `onClick` on to something
 * that can be clicked.
 */
export function MobileActionMenu({
  children,
  items,
  title,
  opened,
  onChange,
  trigger = 'click',
  contentTestId,
}: MobileActionMenuProps) {
  const t = useTranslate()
  const [isOpen, setOpen] = useUncontrolled({ value: opened, finalValue: false, onChange })
  const close = () => setOpen(false)
  const open = (event: MouseEvent) => {
    // The clone's `onClick` replaces the child's own, which is therefore called from here, before
    // the sheet opens.
    children.props.onClick?.(event)
    setOpen(true)
  }
  return (
    <>
      {trigger === 'click' ? cloneElement(children, { onClick: open }) : children}
      <BottomSheet opened={isOpen} onClose={close} title={title} label={t('More')} testId={contentTestId}>
        <div className="flex flex-col gap-1" {...keepInside}>
          {items.map((item, index) => {
            // biome-ignore lint/suspicious/noArrayIndexKey: a divider is nothing but its place
            if (item.divider) return <hr key={index} className="mx-3 border-line" />
            const Entry = item.doubleCheck ? MobileDoubleCheckMenuItem : PlainSheetItem
            // The text is the key, so two actions in one menu must not have the same text.
            return <Entry key={item.text} item={item} close={close} />
          })}
        </div>
      </BottomSheet>
    </>
  )
}

/**
 * The sheet stays until the action has ended, with the button disabled meanwhile. It closes after
 * a failure as well, because `run` doesn't reject.
 */
function PlainSheetItem({ item, close }: EntryProps) {
  const { running, run } = useMenuAction(item)
  return (
    <SheetButton
      text={item.text}
      icon={item.icon}
      color={item.color}
      disabled={item.disabled || running}
      testId={item.testId}
      onClick={event => run(event).then(close)}
    />
  )
}

/**
 * The question is a sheet of its own here, so nothing runs out: it stays until it is answered or
 * closed, and `timeout` has no effect.
 */
export function MobileDoubleCheckMenuItem({ item, close }: EntryProps) {
  const t = useTranslate()
  const { running, run } = useMenuAction(item)
  const [asking, setAsking] = useState(false)
  const check = doubleCheckOf(item) ?? {}
  const color = check.color ?? item.color ?? DANGER
  const confirm = async (event: MouseEvent) => {
    // The order matters: the question keeps its button disabled while the action runs, and only
    // then do the question and the menu beneath it close.
    await run(event)
    setAsking(false)
    close()
  }
  return (
    <>
      <SheetButton
        text={item.text}
        icon={item.icon}
        color={color}
        disabled={item.disabled}
        testId={item.testId}
        onClick={() => setAsking(true)}
      />
      <BottomSheet
        opened={asking}
        onClose={() => setAsking(false)}
        label={check.text ?? t('Confirm?')}
        testId={item.confirmPanelTestId}
      >
        <div className="flex flex-col gap-1" {...keepInside}>
          <SheetButton
            text={check.text ?? t('Confirm?')}
            icon={check.icon ?? IconCheck}
            color={color}
            disabled={running}
            testId={item.confirmTestId ?? item.testId}
            onClick={confirm}
          />
          <SheetButton text={t('Cancel')} onClick={() => setAsking(false)} />
        </div>
      </BottomSheet>
    </>
  )
}

interface SheetButtonProps {
  text: string
  icon?: ComponentType<{ size?: number | string }>
  color?: string
  disabled?: boolean
  testId?: string
  onClick: (event: MouseEvent) => void
}

/**
 * `color` is the name of a palette, put into a variable of Mantine: "parlane-error" gives
 * `--mantine-color-parlane-error-text`. An entry without a colour gets "parlane-primary".
 */
function SheetButton({ text, icon: Icon, color = 'parlane-primary', disabled, testId, onClick }: SheetButtonProps) {
  return (
    <button
      type="button"
      disabled={disabled}
      data-testid={testId}
      style={{ color: `var(--mantine-color-${color}-text)` }}
      className="flex min-h-12 items-center justify-center gap-2 rounded-md px-3 font-semibold -outline-offset-2 hover:bg-background-hover disabled:opacity-50"
      onClick={onClick}
    >
      {Icon && <Icon size={18} />}
      <span className="min-w-0 truncate first-letter:uppercase">{text}</span>
    </button>
  )
}
