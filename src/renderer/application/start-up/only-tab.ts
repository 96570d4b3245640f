// In a plain browser people open a second tab as they please. Both would keep the same chats and settings in memory and
// write over each other, so one tab at a time has them.
import { translate } from '../../locales/translate'
import { platform } from '../../platform/desktop/platform'
import { switchInterfaceLanguage } from '../../ui/shell/screen/interface-language'
import { StartRefusal } from './start-refusal'

/** Held by the tab that has the chats, and the channel on which it hears that it should leave them. */
const NAME = 'parlane-chats'
/** Stays with a tab that has left them while it is loaded anew, so that it doesn't take them back at once. */
const HAS_LEFT = 'has-left-chats'

/** Refuses the start inside another page, where another tab has them, or where the browser could not tell. */
export async function claimChats(): Promise<void> {
  const isFramed = window.top !== window
  if (!isFramed && globalThis.isSecureContext && !hasJustLeft() && (await claim())) {
    new BroadcastChannel(NAME).addEventListener('message', leave)
    return
  }
  await switchInterfaceLanguage(await platform.getLocale()) // the settings are not read yet
  if (isFramed) {
    throw new StartRefusal(
      translate('Parlane opens only in a tab of its own'),
      translate('A page around it could have you click on something that you don’t see.'),
    )
  }
  if (!globalThis.isSecureContext) {
    throw new StartRefusal(
      translate('This address is not secure'),
      translate(
        'Here the browser holds back what Parlane needs to keep your chats. Open it at an address that begins with https://, or on the computer that it runs on.',
      ),
    )
  }
  throw new StartRefusal(
    translate('Parlane is open in another tab'),
    translate(
      "Two tabs would write over each other's chats. If you go on here, the other tab saves everything first and stops any reply that it is writing.",
    ),
    { label: translate('Use it here'), run: takeOver },
  )
}

function hasJustLeft(): boolean {
  const hasLeft = sessionStorage.getItem(HAS_LEFT) !== null
  sessionStorage.removeItem(HAS_LEFT)
  return hasLeft
}

/** Whether they are this tab's now, for as long as it lives. */
const claim = () =>
  new Promise<boolean>((resolve, reject) => {
    const hold = async (lock: Lock | null) => {
      resolve(lock !== null)
      if (lock) await new Promise(() => {})
    }
    navigator.locks.request(NAME, { ifAvailable: true }, hold).catch(reject)
  })

async function takeOver(): Promise<void> {
  new BroadcastChannel(NAME).postMessage('leave')
  await navigator.locks.request(NAME, () => location.reload())
}

/** What waits is written while the page goes, and only then can another one have the lock. */
function leave(): void {
  sessionStorage.setItem(HAS_LEFT, '')
  globalThis.parlaneBridge?.setWorking(false) // nobody is here to be asked
  location.reload()
}
