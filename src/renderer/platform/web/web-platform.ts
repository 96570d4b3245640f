/*
 * Answers the calls of the bridge from within the page. A call enters through invoke, which looks
 * its name up in one table of functions and hands on what that function gives. Blobs go to the
 * page's own database, log lines to the web logger, and settings and config through the platform's
 * store. Events take the other way: on ties a listener to what the browser itself reports and
 * gives back how to end it.
 */
import type { Connection } from '../../../bridge/connection'
import type { ChannelName, Channels, EventName, Events } from '../../../shared/channels/channels'
import { createDefaultSettings } from '../../../shared/settings/default-settings'
import { finishWrites } from '../databases/storage-errors'
import { platform } from '../desktop/platform'
import { StorageKey } from '../storage/storage-keys'
import { webDatabase } from './web-database'
import { webLogger } from './web-logger'

/**
 * Each name is optional, so a channel left out still compiles and shows itself only when it is
 * called.
 */
type Answers = {
  [Name in ChannelName]?: (
    ...args: Parameters<Channels[Name]>
  ) => ReturnType<Channels[Name]> | Promise<ReturnType<Channels[Name]>>
}

/**
 * The query object is live: its matches is current at each reading, and the same object tells on
 * of a change.
 */
const dark = matchMedia('(prefers-color-scheme: dark)')
const nothing = () => {}

/**
 * What a plain browser answers in the place of the main process. All else fails, and the screens don't offer it: they
 * ask whether the platform is like a desktop.
 */
const answers: Answers = {
  getVersion: () => 'web',
  getPlatform: () => 'web',
  getArch: () => 'web',
  getLocale: () => navigator.language,
  openLink(url) {
    const { protocol, href } = new URL(url)
    if (!['http:', 'https:', 'mailto:'].includes(protocol)) throw new Error(`Not a web or mail address: ${url}`)
    window.open(href, '_blank', 'noopener')
  },
  relaunch: () => location.reload(),
  shouldShowAboutDialogWhenStartUp: () => false,
  ensureShortcutConfig: () => 'no keys',
  ensureProxy: nothing,
  ensureAutoLaunch: nothing,

  appLog(json) {
    const { level, message } = JSON.parse(json)
    webLogger.log(level, message)
  },
  exportLogs: () => webLogger.exportLogs(),
  clearLogs: () => webLogger.clear(),
  reportError: nothing,
  analyticsTrackingEvent: nothing,

  shouldUseDarkColors: () => dark.matches,
  'switch-theme': nothing,
  'window:minimize': nothing,
  'window:maximize': nothing,
  'window:unmaximize': nothing,
  'window:close': nothing,
  'window:working': nothing,
  'window:is-maximized': () => true,
  'window:is-focused': () => document.visibilityState === 'visible' && document.hasFocus(),
  isFullscreen: () => true,
  setFullscreen: nothing,
  'dialog:openDirectory': () => ({ canceled: true }),

  // Every value lies in the page's own database.
  getAllStoreValues: () => '{}',
  getAllStoreKeys: () => [],
  async getConfig() {
    // Each call makes a new uuid, so the stored one is read back: an id from an earlier start has
    // to win.
    await platform.setStoreValueIfMissing(StorageKey.Configs, { uuid: crypto.randomUUID() })
    return (await platform.getStoreValue(StorageKey.Configs)) as { uuid: string }
  },
  async getSettings() {
    // A stored key replaces the default of that name as a whole, without merging what lies deeper.
    // With nothing stored, spreading null adds nothing and the defaults stand.
    return { ...createDefaultSettings(), ...((await platform.getStoreValue(StorageKey.Settings)) as object | null) }
  },
  'storage:made-anew': nothing,
  'storage:copy': nothing,
  'storage:mended': () => null,
  'secrets:damaged-key': () => null,
  // A browser keeps no key that somebody who can read its database could not read as well.
  encryptSecret: secret => secret,
  decryptSecret: encrypted => encrypted,

  async getStoreBlob(key) {
    // A missing key gives undefined, which becomes null; an empty text stays as it is.
    return (await (await webDatabase.open()).get('blobs', key)) ?? null
  },
  async setStoreBlob(key, text) {
    // Strict durability has the transaction complete only after the browser has asked for the data
    // to be on disk.
    const { store, done } = (await webDatabase.open()).transaction('blobs', 'readwrite', { durability: 'strict' })
    await finishWrites(store.put(text, key), done)
  },
  async delStoreBlob(key) {
    await (await webDatabase.open()).delete('blobs', key)
  },
  async listStoreBlobKeys() {
    return (await webDatabase.open()).getAllKeys('blobs')
  },

  'oauth:get-supported-providers': () => [],

  /** No file has one. */
  'frame:file-path': () => '',

  // There is none of what these would clear away.
  'sandbox:reset': () => ({ success: true }),
  'sandbox:remove-artifacts': () => ({ success: true }),
  'session-attachment-rag:list-owners': () => [],
  'session-attachment-rag:delete-session-attachments': () => [],
}

export class WebPlatform implements Connection {
  constructor() {
    webLogger.init().catch(error => console.error('Failed to init web logger:', error))
  }

  /**
   * An arrow function in a field, as callers take it off the object and call it alone. Being
   * async, it turns whatever an answer throws into a rejection.
   */
  readonly invoke = (async (name: ChannelName, ...args: never[]) => {
    const answer = answers[name] as ((...args: never[]) => unknown) | undefined
    if (!answer) throw new Error('Method not implemented.')
    return answer(...args)
  }) as Connection['invoke']

  /**
   * An event other than these two is accepted and never told. One signal removes all the listeners
   * of a subscription, and coming back to a tab can tell twice, by focus and by visibility.
   */
  on<Name extends EventName>(event: Name, run: (...payload: Events[Name]) => void): () => void {
    const tell = run as () => void
    const stop = new AbortController()
    const options = { signal: stop.signal }
    if (event === 'system-theme-updated') dark.addEventListener('change', () => tell(), options)
    if (event === 'window:focused') {
      addEventListener('focus', () => tell(), options)
      document.addEventListener('visibilitychange', () => document.visibilityState === 'visible' && tell(), options)
    }
    return () => stop.abort()
  }
}
