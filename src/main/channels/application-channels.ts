/*
 * Answers the page's questions about the program and the computer, and passes its requests on to
 * the shell, the shortcuts, the proxy setting, the logs and the error reports. Plain facts are
 * returned directly, while most requests that carry data go through `checked` with a schema first.
 * Where the page need not wait for the outcome, the promise is left to run and a failure goes to
 * the log.
 */
import { execFile } from 'node:child_process'
import { arch, hostname, platform } from 'node:os'
import { promisify } from 'node:util'
import { z } from 'zod'
import { version } from '../../../package.json'
import { ProxyRequestSchema, ShortcutRequestSchema, TrackingEventSchema } from '../../shared/application/requests'
import { PageErrorSchema } from '../../shared/crash-reports/page-error'
import { passOn } from '../crash-reports/analytics'
import { sentry } from '../crash-reports/crash-reports'
import { checked } from '../door/door'
import type { Service, ServiceParts } from '../door/services'
import { clearLogs, exportLogs, log, writePageLine } from '../logging/logger'

/**
 * Holds the version for which the dialog was last announced.
 */
const ABOUT_KEY = 'lastShownAboutDialogVersion'

export function createApplicationService(parts: ServiceParts): Service {
  const { shell, store, shortcuts, debug, quit, setProxy } = parts
  return {
    name: 'Application',
    answers: {
      getVersion: () => version,
      getPlatform: () => platform(),
      getArch: () => arch(),
      getHostname: () => hostname(),
      getDeviceName: () => getDeviceName(),
      getLocale: () => shell.locale,
      shouldUseDarkColors: () => shell.darkMode,
      openLink: checked(z.string(), (_, url) => shell.open(url)),
      // Returns without waiting for `quit`, so a failure can only be logged.
      relaunch: () => {
        quit(true).catch(error => log.error('Failed to start again:', error))
      },
      // Asking also records the answer: the first call for a version gives true, later ones false
      // until the version changes. If the store fails to save, the call fails too and does not
      // give true.
      shouldShowAboutDialogWhenStartUp: async () => {
        if (store.get(ABOUT_KEY) === version) return false
        await store.set(ABOUT_KEY, version)
        return true
      },

      ensureShortcutConfig: checked(ShortcutRequestSchema, (_, record) => shortcuts.registerShortcuts(record)),
      ensureProxy: checked(ProxyRequestSchema, (_, { proxy }) => setProxy(proxy || null)),
      ensureAutoLaunch: checked(z.boolean(), async (_, on) => {
        if (debug) log.info('ensureAutoLaunch: skip by debug mode')
        else await shell.setOpenAtLogin(on)
      }),

      hasUpdater: () => shell.answers('updater:check'),

      appLog: checked(z.string(), (_, json) => writePageLine(json)),
      exportLogs: () => exportLogs(),
      clearLogs: () => clearLogs(),
      reportError: checked(PageErrorSchema, (_, error) => {
        // Not awaited, so a report that fails does not come back to the page as one more error.
        sentry.capturePageError(error).catch(failure => log.error('An error of the page was not reported:', failure))
      }),
      analyticsTrackingEvent: checked(TrackingEventSchema, (_, { name, params = {} }) => passOn(name, params)),
    },
  }
}

/** The name that people gave their computer, or else its host name. */
async function getDeviceName(): Promise<string> {
  // An empty variable counts as missing, too.
  if (platform() === 'win32') return process.env.COMPUTERNAME || hostname()
  if (platform() !== 'darwin') return hostname()
  // A failed call counts as an empty name, which leads to the host name below.
  const name = await promisify(execFile)('scutil', ['--get', 'ComputerName']).catch(() => ({ stdout: '' }))
  // The output ends with a line break, which must not become part of the name.
  return name.stdout.trim() || hostname()
}
