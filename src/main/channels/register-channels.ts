import type { Shell } from '../shell/shell'
import type { Store } from '../store/store'
import type { GlobalShortcuts } from '../window/global-shortcuts'
import { answerApplicationChannels } from './application-channels'
import { answerStoreChannels } from './store-channels'
import { answerWindowChannels } from './window-channels'

export interface ChannelParts {
  shell: Shell
  store: Store
  shortcuts: GlobalShortcuts
  version: string
  debug: boolean
  /** Ends the program, and starts it anew when asked. */
  quit(again: boolean): Promise<void>
  /** Proxy rules for the page and the main process; null for direct connections. */
  setProxy(rules: string | null): Promise<void>
  /** Sends one analytics event. */
  trackEvent(name: string, params: Record<string, unknown>): Promise<unknown>
}

/** Answers what the page cannot do itself. The other services of the main process answer their own channels. */
export function registerChannels(parts: ChannelParts): void {
  answerStoreChannels(parts)
  answerApplicationChannels(parts)
  answerWindowChannels(parts)
}
