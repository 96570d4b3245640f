import { debounce } from 'es-toolkit'
import { atom, useAtomValue } from 'jotai'
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'

const logFailure = (error: unknown) => getLogger('window-state').warn('The main process does not answer:', error)

/** Asked for as long as somebody looks; no event tells of it, but the window changes its size. */
export const isFullscreenAtom = atom(false)
isFullscreenAtom.onMount = set => {
  const ask = () => platform.isFullscreen().then(set, logFailure)
  const askLater = debounce(ask, 250)
  addEventListener('resize', askLater)
  void ask()
  return () => {
    removeEventListener('resize', askLater)
    askLater.cancel()
  }
}

/** "darwin", "win32", "linux" …; empty until it is known. */
export const platformTypeAtom = atom('')
platformTypeAtom.onMount = set => {
  void platform.getPlatform().then(set, logFailure)
}

/** The page leaves a corner free where window buttons lie over it: its own, or those of macOS. */
export const needRoomForWinControlsAtom = atom(get => {
  const system = get(platformTypeAtom)
  const isFrameless = document.documentElement.dataset.frame !== 'native'
  return {
    needRoomForMacWindowControls: isFrameless && system === 'darwin' && !get(isFullscreenAtom),
    needRoomForWindowsWindowControls: isFrameless && (system === 'win32' || system === 'linux'),
  }
})

export const useNeedRoomForWinControls = () => useAtomValue(needRoomForWinControlsAtom)
