import { useRouter } from '@tanstack/react-router'
import { getDefaultStore } from 'jotai'
import { useEffect } from 'react'
import { translate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { currentSessionIdAtom } from '../../../platform/ui-state/current-session'
import { navigate } from '../../../platform/ui-state/navigation'
import { sessionStartupRecovery } from '../../../platform/ui-state/session-startup-recovery'
import { settingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { toastActions } from '../../../platform/ui-state/toasts'
import { getSettingsSearchParam } from '../../settings/frame/search'

const log = getLogger('opening')

/** Opens the last chat where people want that, and then whatever links from outside ask for. */
export function useOpening(): void {
  const router = useRouter()
  useEffect(() => {
    let isShown = true
    let stopFollowing = () => {}
    const open = async () => {
      const { pathname, search } = router.latestLocation
      // A reload also starts here: it keeps the dialog that was open.
      const path = pathname === '/' && getSettingsSearchParam(search) === undefined ? await findLastChat() : undefined
      // Whoever has gone elsewhere meanwhile stays there.
      if (path && router.latestLocation.pathname === '/') await router.navigate({ to: path, replace: true })
      // A link that started the program waits for this: earlier, the last chat would take its place.
      if (isShown) stopFollowing = platform.onNavigate(followLink)
    }
    void open()
    return () => {
      isShown = false
      stopFollowing()
    }
  }, [router])
}

async function findLastChat(): Promise<string | undefined> {
  const sessionId = getDefaultStore().get(currentSessionIdAtom)
  if (!sessionId || rendererApplication.settings.getSettings().startupPage !== 'session') return undefined
  if (!(await isInList(sessionId))) return undefined // It was deleted or archived since.
  if (!sessionStartupRecovery.shouldSkipAutoRestore(sessionId)) return `/session/${encodeURIComponent(sessionId)}`
  toastActions.add(translate('Last chat failed to open. Opened the chat list instead.'))
  return undefined
}

async function isInList(sessionId: string): Promise<boolean> {
  try {
    const record = await rendererApplication.sessions.repository.meta.getById(sessionId)
    return record !== null && !record.hidden
  } catch (error) {
    log.error('The last chat was not found in the list:', error)
    return true // Its own page tells what is wrong.
  }
}

function followLink(route: string): void {
  if (route.startsWith('/settings')) settingsNavigation.navigateToSettings(route.slice('/settings'.length) || '/')
  else navigate(route)
}
