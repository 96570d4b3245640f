import { type MouseEvent, useEffect, useEffectEvent, useLayoutEffect, useState, useSyncExternalStore } from 'react'
import { focusMessageInputIfLost } from '../../../platform/ui-state/message-input'
import { useIsSmallScreen } from '../theme/screen-size'

/** The kit gives the focus back 10 ms after a dialog has closed. */
const FOCUS_RETURNED_MILLISECONDS = 30

/** In the order of opening. */
let openDialogs: readonly object[] = []
const listeners = new Set<() => void>()

/**
 * True while the dialog is open and no other lies above it. Every dialog passes this as `closeOnEscape`: without it one
 * press of Escape closes them all. What it draws is `inert` as soon as it closes: while it fades away, keys and clicks are
 * meant for the page below.
 */
export function useIsTopDialog(opened: boolean): boolean {
  const [dialog] = useState(() => ({}))
  useLayoutEffect(() => {
    if (!opened) return
    change([...openDialogs, dialog])
    // Leaves the list after the key press that closed it, which would otherwise reach the dialog below as well.
    return () => void setTimeout(() => change(without(openDialogs, dialog)))
  }, [opened, dialog])
  useFocusAfterDialog(opened)
  return useSyncExternalStore(subscribe, () => openDialogs.at(-1) === dialog)
}

/** The entry of a menu that opened the dialog is gone by now, and can't have the focus back. */
function useFocusAfterDialog(opened: boolean): void {
  const isSmall = useIsSmallScreen()
  useEffect(() => {
    if (!opened || isSmall) return // There the focus would open a keyboard over the page.
    return () =>
      void setTimeout(() => {
        if (openDialogs.length === 0) focusMessageInputIfLost()
        else focusDialogIfLost()
      }, FOCUS_RETURNED_MILLISECONDS)
  }, [opened, isSmall])
}

/** What has opened a dialog over another one may be gone, too. The next Tab must not lead to the page behind both. */
function focusDialogIfLost(): void {
  if (document.activeElement !== document.body) return
  const dialogs = document.querySelectorAll('[role=dialog]:not([inert])')
  const dialog = [...dialogs].at(-1)
  dialog?.querySelector<HTMLElement>('[data-autofocus], button, input')?.focus()
}

/** For menus, which lie above dialogs: one that is open closes when a key or a link opens a dialog. */
export function useCloseUnderDialogs(opened: boolean, close: () => void): void {
  const closeNow = useEffectEvent(close)
  useEffect(() => {
    if (!opened) return
    const { length } = openDialogs
    return subscribe(() => {
      if (openDialogs.length > length) closeNow()
    })
  }, [opened])
}

/** For what lies around a dialog: the second click of a double click must not close what the first one has opened. */
export function ignoreSecondClick(event: MouseEvent): void {
  if (event.detail > 1) event.stopPropagation()
}

function change(next: readonly object[]) {
  openDialogs = next
  for (const listener of listeners) listener()
}

/** Removes one entry: a dialog that was closed and opened again at once stands in the list twice for a moment. */
function without(dialogs: readonly object[], dialog: object) {
  const index = dialogs.indexOf(dialog)
  return dialogs.filter((_, position) => position !== index)
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
