import type { ToggleKeyState } from '../application/requests'
import type { PageError } from '../crash-reports/page-error'
import { channel } from './channel'

/** The program, the machine that it runs on, and what the main process does for the page's settings. */
export const applicationChannels = {
  getVersion: channel<() => string>(),
  getPlatform: channel<() => string>(),
  getArch: channel<() => string>(),
  getHostname: channel<() => string>(),
  getDeviceName: channel<() => string>(),
  /** The system's language, such as "en-US"; "" when it is unknown. */
  getLocale: channel<() => string>(),
  shouldUseDarkColors: channel<() => boolean>(),
  /** Opens a web or mail address with the system's default program. */
  openLink: channel<(url: string) => void>(),
  relaunch: channel<() => void>(),
  /** True once for each version of the program. */
  shouldShowAboutDialogWhenStartUp: channel<() => boolean>(),

  /** Takes the shortcuts record as JSON text; null stands for the stored settings. */
  ensureShortcutConfig: channel<(json: string) => ToggleKeyState>(),
  /** Takes a record with `proxy` as JSON text. */
  ensureProxy: channel<(json: string) => void>(),
  ensureAutoLaunch: channel<(on: boolean) => void>(),

  /** Takes a record with `level` and `message` as JSON text. */
  appLog: channel<(json: string) => void>(),
  exportLogs: channel<() => string>(),
  clearLogs: channel<() => void>(),
  /** Leaves the machine only while people allow it. */
  reportError: channel<(error: PageError) => void>(),
  /** Takes a record with `name` and `params` as JSON text. */
  analyticsTrackingEvent: channel<(json: string) => void>(),

  /** Whether something answers the two below. Nothing does yet, so they fail. */
  hasUpdater: channel<() => boolean>(),
  'updater:check': channel<() => { started: boolean }>(),
  'install-update': channel<() => void>(),
}

export interface ApplicationEvents {
  /** A route, made from a link that was opened outside. */
  'navigate-to': [route: string]
  'system-theme-updated': []
  'skills:builtin-updated': []
  'update-downloaded': []
  'updater:checking': []
  'updater:available': [update: { version: string }]
  'updater:not-available': []
  'updater:progress': [progress: { percent: number }]
  'updater:downloaded': [update: { version: string }]
  'updater:error': [error: { message: string }]
}
