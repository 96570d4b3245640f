import { useEffect } from 'react'
import { getRouteSessionId, switchToIndex, switchToNext } from '../../../engine/actions/switch-session'
import { startNewThread } from '../../../engine/actions/threads'
import { toggleWebBrowsing } from '../../../engine/actions/web-browsing'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import {
  focusMessageInput,
  hasVisibleDialog,
  shouldAutoFocusMessageInput,
  typeInMessageInput,
} from '../../../platform/ui-state/message-input'
import { navigate } from '../../../platform/ui-state/navigation'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { NEW_SESSION, uiStore } from '../../../platform/ui-state/ui-store'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { isShortcutPressed } from './is-shortcut-pressed'

const log = getLogger('shortcuts')

/** The keys that work wherever the focus is, letters among them, and the message input's focus when the window comes forward. */
export function useShortcut(): void {
  useEffect(() => {
    // Before anybody else: a dialog would take Ctrl+Tab for Tab.
    window.addEventListener('keydown', runShortcut, true)
    return () => window.removeEventListener('keydown', runShortcut, true)
  }, [])

  const isSmall = useIsSmallScreen()
  useEffect(() => {
    if (isSmall) return // There the focus would open a keyboard over the chat.
    const focus = () => {
      // Tab also leads out of the page and in again: where it has arrived at a control, it goes on from there.
      const isAtControl = document.activeElement?.matches(':focus-visible')
      if (!isAtControl && shouldAutoFocusMessageInput()) focusMessageInput()
    }
    const stops = [platform.onWindowFocused(focus), platform.onWindowShow(focus)]
    return () => {
      for (const stop of stops) stop()
    }
  }, [isSmall])
}

async function runShortcut(event: KeyboardEvent): Promise<void> {
  if (event.isComposing) return
  const action = listShortcuts().find(([keys]) => isShortcutPressed(event, keys))?.[1]
  if (!action) return typeInMessageInput(event)
  // The browser has plans of its own for most of them, also when there is nothing to do here.
  event.preventDefault()
  // Nothing moves under a dialog. The key of the settings leads on in them, but not out of another one.
  const isSettingsKey = isShortcutPressed(event, 'mod+,')
  const isClosingSearch = action === toggleSearch && uiStore.getState().openSearchDialog
  if (!isClosingSearch && hasVisibleDialog(isSettingsKey ? ':not([data-settings])' : undefined)) {
    return event.stopPropagation()
  }
  try {
    await action()
  } catch (error) {
    log.error('A shortcut failed:', error)
  }
}

/** The first one that fits counts. */
function listShortcuts(): [keys: string, action: () => unknown][] {
  const { shortcuts } = rendererApplication.settings.getSettings()
  return [
    ['mod+i', focusMessageInput],
    ['mod+e', toggleWebSearch],
    ['mod+n', () => navigate('/')],
    [shortcuts.messageListRefreshContext, startThreadOnScreen],
    [shortcuts.newPictureChat, () => navigate('/image-creator')],
    ['mod+tab', () => switchToNext()],
    ['mod+shift+tab', () => switchToNext(true)],
    ...Array.from({ length: 9 }, (_, index): [string, () => unknown] => [
      `mod+${index + 1}`,
      () => switchToIndex(index),
    ]),
    ['mod+k', toggleSearch],
    ['mod+,', () => settingsNavigation.navigateToSettings()],
  ]
}

async function toggleWebSearch(): Promise<void> {
  focusMessageInput()
  await toggleWebBrowsing(getRouteSessionId() ?? NEW_SESSION)
}

async function startThreadOnScreen(): Promise<void> {
  const sessionId = getRouteSessionId()
  if (sessionId) await startNewThread(sessionId)
}

function toggleSearch(): void {
  const { openSearchDialog, setOpenSearchDialog } = uiStore.getState()
  setOpenSearchDialog(!openSearchDialog)
}
