import type { FloatingPosition } from '@mantine/core'
import type { ComponentType, MouseEvent, ReactElement } from 'react'

export interface ActionMenuProps {
  /** What opens the menu, or the place where a controlled one appears. */
  children: ReactElement<{ onClick?: (event: MouseEvent) => void }>
  items: readonly ActionMenuItem[]
  /** Heads the sheet and the context menu. */
  title?: string
  /** When given, the owner opens and closes the menu. */
  opened?: boolean
  onChange?: (opened: boolean) => void
  position?: FloatingPosition
  contentTestId?: string
}

export type ActionMenuItem = { divider: true } | ActionMenuAction

export interface ActionMenuAction {
  divider?: false
  text: string
  icon?: Icon
  /** A palette of the theme, such as "parlane-error"; the colour of text without it. */
  color?: string
  disabled?: boolean
  /** May take its time: the entry can't be chosen again meanwhile. */
  onClick: (event: MouseEvent) => unknown
  /** Asks for a second click before it acts. */
  doubleCheck?: boolean | DoubleCheck
  testId?: string
  /** Takes the place of `testId` while the second click is awaited. */
  confirmTestId?: string
  /** On the panel that asks for the second tap on a small screen. */
  confirmPanelTestId?: string
}

export interface DoubleCheck {
  /** "Confirm?" when not given. */
  text?: string
  icon?: Icon
  color?: string
  /** How long the context menu waits for the second click, in milliseconds. */
  timeout?: number
}

type Icon = ComponentType<{ size?: number | string }>

export const DANGER = 'parlane-error'

export function doubleCheckOf(item: ActionMenuAction): DoubleCheck | undefined {
  return item.doubleCheck === true ? {} : item.doubleCheck || undefined
}
