// The page's first module: opens the way to the main process, and does for the window what only its page can do.
import { createBridge } from './bridge'
import { keepBrowserKeysAway } from './browser-keys'
import { connect } from './connection'
import { showMenus } from './context-menu'
import { stopHiddenAnimations } from './hidden-animations'
import { refuseDroppedFiles, sendLinksOutside } from './outside-links'
import { reportState } from './page-state'
import { replaceFrame } from './window-frame'

// The main process hands the addresses out together with the page. In a plain browser there is neither it nor its window.
if (globalThis.parlaneAddresses) joinMainProcess()

function joinMainProcess(): void {
  const connection = connect(`ws://${location.host}/`)
  Object.defineProperty(globalThis, 'parlaneBridge', { value: createBridge(connection) })

  const frame = cookie('frame') === 'custom' ? 'custom' : 'native'
  document.documentElement.dataset.frame = frame // the style hides the page's own window buttons beside native ones
  document.documentElement.dataset.roomWanted = cookie('room-wanted') // read before anything that is stored
  if (frame === 'custom') replaceFrame(connection)
  reportState(connection)
  stopHiddenAnimations(connection)
  showMenus(connection)
  sendLinksOutside(connection.invoke)
  refuseDroppedFiles()
  keepBrowserKeysAway(cookie('debug') === 'true', () => void connection.invoke('window:close'))
}

/** The main process sets these before the page loads. */
function cookie(name: string): string | undefined {
  return document.cookie
    .split('; ')
    .find(entry => entry.startsWith(`${name}=`))
    ?.slice(name.length + 1)
}
