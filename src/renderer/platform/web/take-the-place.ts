// Without a main process the browser takes its place. What it answers is loaded when it is first asked, so the program's
// own start does not carry it.
import { createBridge } from '../../../bridge/bridge'
import type { Connection } from '../../../bridge/connection'
import { refuseDroppedFiles } from '../../../bridge/outside-links'
import { PAGE_POLICY } from '../../../shared/page-policy'

let platform: Promise<Connection> | undefined
const load = () => (platform ??= import('./web-platform').then(({ WebPlatform }) => new WebPlatform()))

if (!globalThis.parlaneBridge) {
  const bridge = createBridge(
    {
      invoke: (...call) => load().then(({ invoke }) => invoke(...call)),
      on(...subscription) {
        const stop = load().then(platform => platform.on(...subscription))
        return () => void stop.then(stop => stop())
      },
    },
    false,
  )
  Object.defineProperty(globalThis, 'parlaneBridge', { value: bridge })
  // The main process sends it along with the page.
  const policy = { httpEquiv: 'Content-Security-Policy', content: PAGE_POLICY }
  document.head.append(Object.assign(document.createElement('meta'), policy))
  document.documentElement.dataset.frame = 'native' // the page draws no window buttons of its own
  refuseDroppedFiles()
  addMissingFunctions()
}

/** What the program's own browser has, and others may lack. */
function addMissingFunctions(): void {
  const later = () => new Promise(resolve => setTimeout(resolve))
  globalThis.scheduler ??= { postTask: async (run: () => unknown) => later().then(run) } as Scheduler
  globalThis.requestIdleCallback ??= run => Number(setTimeout(run, 1, { didTimeout: true, timeRemaining: () => 0 }))
  globalThis.cancelIdleCallback ??= clearTimeout
  // At an address that is not secure the start says so. Modules ask for names before that.
  crypto.randomUUID ??= () => URL.createObjectURL(new Blob()).slice(-36) as ReturnType<Crypto['randomUUID']>
}
