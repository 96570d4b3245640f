import { execFile } from 'node:child_process'
import { arch, hostname, platform } from 'node:os'
import { promisify } from 'node:util'
import { version } from '../../../package.json'
import { event } from '../crash-reports/analytics'
import { clearLogs, exportLogs, log, writePageLine } from '../logging/logger'
import type { Service, ServiceParts } from '../startup/services'
import { readRecord } from './read-record'

const ABOUT_KEY = 'lastShownAboutDialogVersion'

export function createApplicationService(parts: ServiceParts): Service {
  const { handle, shell, store, shortcuts, debug, quit, setProxy } = parts
  handle('getVersion', () => version)
  handle('getPlatform', () => platform())
  handle('getArch', () => arch())
  handle('getHostname', () => hostname())
  handle('getDeviceName', () => getDeviceName())
  handle('getLocale', () => shell.locale)
  handle('shouldUseDarkColors', () => shell.darkMode)
  handle('openLink', (_, url) => shell.open(url))
  handle('relaunch', () => {
    quit(true).catch(error => log.error('Failed to start again:', error))
  })
  handle('shouldShowAboutDialogWhenStartUp', async () => {
    if (store.get(ABOUT_KEY) === version) return false
    await store.set(ABOUT_KEY, version)
    return true
  })

  handle('ensureShortcutConfig', async (_, json) => {
    const record = json === 'null' ? null : readRecord(json)
    shortcuts.unregisterShortcuts()
    await shortcuts.registerShortcuts(record && { quickToggle: textOr(record.quickToggle, undefined) })
  })
  handle('ensureProxy', (_, json) => setProxy(textOr(readRecord(json).proxy, '') || null))
  handle('ensureAutoLaunch', async (_, on) => {
    if (debug) log.info('ensureAutoLaunch: skip by debug mode')
    else await shell.setOpenAtLogin(on)
  })

  handle('appLog', (_, json) => writePageLine(json))
  handle('exportLogs', () => exportLogs())
  handle('clearLogs', () => clearLogs())
  handle('analyticsTrackingEvent', (_, json) => {
    const { name, params } = readRecord(json)
    const given = typeof params === 'object' && params !== null ? { ...params } : {}
    event(String(name), given).catch(error => log.error('analystic_tracking_event', error))
  })
  return { name: 'Application' }
}

/** The name that people gave their computer, or else its host name. */
async function getDeviceName(): Promise<string> {
  if (platform() === 'win32') return process.env.COMPUTERNAME || hostname()
  if (platform() !== 'darwin') return hostname()
  const name = await promisify(execFile)('scutil', ['--get', 'ComputerName']).catch(() => ({ stdout: '' }))
  return name.stdout.trim() || hostname()
}

function textOr<Other>(value: unknown, other: Other): string | Other {
  return typeof value === 'string' ? value : other
}
