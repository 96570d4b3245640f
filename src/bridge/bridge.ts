import type { EventName, Events, Invoke } from '../shared/channels/channels'
import type { McpTransportEvents } from '../shared/channels/mcp-channels'
import type { Connection } from './connection'
import { filePaths } from './file-paths'

type Unsubscribe = () => void
/** Gets an empty record in the place of the raw event, then what the event carries. */
type WithEvent<Name extends EventName> = (callback: (event: object, ...payload: Events[Name]) => void) => Unsubscribe
type Plain<Name extends EventName> = (callback: (...payload: Events[Name]) => void) => Unsubscribe

/** What page code finds as `parlaneBridge`. */
export interface Bridge {
  /** False in a plain browser, which takes the place of the main process as far as it can. */
  hasMainProcess: boolean
  invoke: Invoke
  /** The path of a picked or dropped file; "" when it has none. */
  getPathForFile(file: File): Promise<string>
  onSystemThemeChange: WithEvent<'system-theme-updated'>
  onWindowMaximizedChanged: WithEvent<'window:maximized-changed'>
  onWindowFocused: WithEvent<'window:focused'>
  onWindowShow: WithEvent<'window-show'>
  onFileSaved: Plain<'window:file-saved'>
  onUpdateDownloaded: WithEvent<'update-downloaded'>
  onSkillsBuiltinUpdated: Plain<'skills:builtin-updated'>
  onUpdaterChecking: Plain<'updater:checking'>
  onUpdaterAvailable: Plain<'updater:available'>
  onUpdaterNotAvailable: Plain<'updater:not-available'>
  onUpdaterProgress: Plain<'updater:progress'>
  onUpdaterDownloaded: Plain<'updater:downloaded'>
  onUpdaterError: Plain<'updater:error'>
  addMcpStdioTransportEventListener<Name extends keyof McpTransportEvents>(
    transportId: string,
    event: Name,
    callback?: (...payload: McpTransportEvents[Name]) => void,
  ): Unsubscribe
  /** Routes to open. There is one callback at a time; a route that came before it is kept for it. */
  onNavigate(callback: (route: string) => void): Unsubscribe
  /** The window is about to close and waits, for two seconds at most, until this has written everything. */
  onClosing(flush: () => Promise<unknown>): Unsubscribe
  /** While the page is at work, a window that people close only hides. */
  setWorking(working: boolean): void
}

declare global {
  var parlaneBridge: Bridge | undefined
}

export function createBridge({ invoke, on }: Connection, hasMainProcess = true): Bridge {
  const withEvent =
    <Name extends EventName>(name: Name): WithEvent<Name> =>
    callback =>
      on(name, (...payload) => callback({}, ...payload))
  const plain =
    <Name extends EventName>(name: Name): Plain<Name> =>
    callback =>
      on(name, callback)

  const bridge: Bridge = {
    hasMainProcess,
    invoke,
    getPathForFile: filePaths(invoke),
    onSystemThemeChange: withEvent('system-theme-updated'),
    onWindowMaximizedChanged: withEvent('window:maximized-changed'),
    onWindowFocused: withEvent('window:focused'),
    onWindowShow: withEvent('window-show'),
    onFileSaved: plain('window:file-saved'),
    onUpdateDownloaded: withEvent('update-downloaded'),
    onSkillsBuiltinUpdated: plain('skills:builtin-updated'),
    onUpdaterChecking: plain('updater:checking'),
    onUpdaterAvailable: plain('updater:available'),
    onUpdaterNotAvailable: plain('updater:not-available'),
    onUpdaterProgress: plain('updater:progress'),
    onUpdaterDownloaded: plain('updater:downloaded'),
    onUpdaterError: plain('updater:error'),
    addMcpStdioTransportEventListener: <Name extends keyof McpTransportEvents>(
      transportId: string,
      event: Name,
      callback?: (...payload: McpTransportEvents[Name]) => void,
    ) =>
      on(`mcp:stdio-transport:${transportId}:${event}`, (...payload) =>
        callback?.(...(payload as McpTransportEvents[Name])),
      ),
    onNavigate: navigation(on),
    onClosing: closing(invoke, on),
    setWorking: working(invoke),
  }
  return Object.freeze(bridge)
}

function navigation(on: Connection['on']): Bridge['onNavigate'] {
  let current: ((route: string) => void) | null = null
  let waiting: string | null = null
  on('navigate-to', route => {
    if (current) current(route)
    else waiting = route
  })
  return callback => {
    current = callback
    if (waiting !== null) {
      const route = waiting
      waiting = null
      callback(route)
    }
    return () => {
      if (current === callback) current = null
    }
  }
}

function closing(invoke: Invoke, on: Connection['on']): Bridge['onClosing'] {
  const flushes = new Set<() => Promise<unknown>>()
  on('window:closing', async () => {
    // Each tells of its own failures; the window closes in any case.
    await Promise.allSettled([...flushes].map(async flush => flush()))
    await invoke('window:flushed')
  })
  return flush => {
    const run = () => flush()
    flushes.add(run)
    return () => void flushes.delete(run)
  }
}

function working(invoke: Invoke): Bridge['setWorking'] {
  // Alt+F4 goes to the browser, which asks before it closes such a page, and the main process answers.
  const ask = (event: Event) => event.preventDefault()
  return working => {
    if (working) addEventListener('beforeunload', ask)
    else removeEventListener('beforeunload', ask)
    invoke('window:working', working).catch(() => {}) // no main process, no window to hide
  }
}
