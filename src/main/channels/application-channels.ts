import { execFile } from 'node:child_process'
import { arch, hostname, platform } from 'node:os'
import { promisify } from 'node:util'
import { clearLogs, exportLogs, log, writePageLine } from '../logging/logger'
import { readRecord } from './read-record'
import type { ChannelParts } from './register-channels'

const ABOUT_KEY = 'lastShownAboutDialogVersion'

export function answerApplicationChannels({
  shell,
  store,
  shortcuts,
  version,
  debug,
  quit,
  setProxy,
  trackEvent,
}: ChannelParts): void {
  shell.handle('getVersion', () => version)
  shell.handle('getPlatform', () => platform())
  shell.handle('getArch', () => arch())
  shell.handle('getHostname', () => hostname())
  shell.handle('getDeviceName', () => getDeviceName())
  shell.handle('getLocale', () => shell.locale)
  shell.handle('shouldUseDarkColors', () => shell.darkMode)
  shell.handle('openLink', (_, url) => shell.open(url))
  shell.handle('relaunch', () => {
    quit(true).catch(error => log.error('Failed to start again:', error))
  })
  shell.handle('shouldShowAboutDialogWhenStartUp', async () => {
    if (store.get(ABOUT_KEY) === version) return false
    await store.set(ABOUT_KEY, version)
    return true
  })

  shell.handle('ensureShortcutConfig', async (_, json) => {
    const record = json === 'null' ? null : readRecord(json)
    shortcuts.unregisterShortcuts()
    await shortcuts.registerShortcuts(record && { quickToggle: textOr(record.quickToggle, undefined) })
  })
  shell.handle('ensureProxy', (_, json) => setProxy(textOr(readRecord(json).proxy, '') || null))
  shell.handle('ensureAutoLaunch', async (_, on) => {
    if (debug) log.info('ensureAutoLaunch: skip by debug mode')
    else await shell.setOpenAtLogin(on)
  })

  shell.handle('appLog', (_, json) => writePageLine(json))
  shell.handle('exportLogs', () => exportLogs())
  shell.handle('clearLogs', () => clearLogs())
  shell.handle('analyticsTrackingEvent', (_, json) => {
    const { name, params } = readRecord(json)
    const given = typeof params === 'object' && params !== null ? { ...params } : {}
    trackEvent(String(name), given).catch(error => log.error('analystic_tracking_event', error))
  })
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
