import type { AnyRouter } from '@tanstack/react-router'
import { hasVisibleDialog } from '../../../platform/ui-state/message-input'
import { getThemeDesign } from '../../render/theme/theme-design'
import { showInSettingsModal } from './modal-router'
import { completeSettingsPath, withoutQuery } from './settings-path'

const { breakpoints } = getThemeDesign('light', 'en')

/** In the history entry of a dialog that was opened over the page of the entry before. */
const OVER_PAGE = 'settingsOverPage'

/**
 * Opens a page of the settings: on a small screen as a page, else as a dialog over all that is shown. Where a dialog is
 * open they are always one: a page would open behind it.
 */
export function openSettings(router: AnyRouter, path?: string): void {
  const target = completeSettingsPath(path)
  const { pathname, search } = router.latestLocation
  const isSmall = window.matchMedia(`(max-width: ${breakpoints.sm}px)`).matches
  if (pathname.startsWith('/settings') || (isSmall && !hasVisibleDialog(':not([data-settings])'))) {
    void router.navigate({ to: target })
    return
  }
  showInSettingsModal(target)
  const isOpen = search.settings !== undefined
  void router.navigate({
    to: '.',
    // Without the query: it would come back with a reload, and with it what it asked for.
    search: { ...search, settings: withoutQuery(target) },
    mask: { to: '/settings' },
    replace: isOpen,
    state: previous => ({ ...previous, ...(!isOpen && { [OVER_PAGE]: true }) }),
  })
}

/** Going back takes a moment, and a second click in it would go back once more. */
let left: object | undefined

/** Closes the dialog and leaves the page below as it is. Back then leads to where people were before, not into it. */
export function closeSettings(router: AnyRouter): void {
  if (router.latestLocation === left) return
  left = router.latestLocation
  const { search, state } = router.latestLocation
  if (OVER_PAGE in state) router.history.back()
  else void router.navigate({ to: '.', search: { ...search, settings: undefined }, replace: true })
}
