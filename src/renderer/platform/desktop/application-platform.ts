import type { Bridge } from '../../../bridge/bridge'
import type { PageError } from '../../../shared/crash-reports/page-error'
import type { Language } from '../../../shared/settings/languages'
import type { ShortcutSetting } from '../../../shared/settings/shortcuts'
import { parseLocale } from '../../locales/languages'
import type { LogLevel } from '../logging/logger'
import { cacheWithStorage } from '../storage/cache'
import { rememberFileNativePath } from '../storage/file-paths'

/** What does not change while the program runs is asked for once in a while, in milliseconds. */
const KEPT = { ttl: 300_000 }

/** The program and its machine, and what the system does for them. */
export function applicationPlatform(ipc: Bridge) {
  const getPlatform = () => cacheWithStorage('ipc:getPlatform', () => ipc.invoke('getPlatform'), KEPT)

  return {
    getPlatform,
    getVersion: () => cacheWithStorage('ipc:getVersion', () => ipc.invoke('getVersion'), { ...KEPT, memoryOnly: true }),
    getArch: () => cacheWithStorage('ipc:getArch', () => ipc.invoke('getArch'), KEPT),
    getLocale: async (): Promise<Language> =>
      parseLocale(await cacheWithStorage('ipc:getLocale', () => ipc.invoke('getLocale'), KEPT)),
    getConfig: () => ipc.invoke('getConfig'),
    getSettings: () => ipc.invoke('getSettings'),
    shouldShowAboutDialogWhenStartUp() {
      const channel = 'shouldShowAboutDialogWhenStartUp'
      return cacheWithStorage(`ipc:${channel}`, () => ipc.invoke(channel), { ttl: 30_000 })
    },

    openLink: (url: string) => ipc.invoke('openLink', url),
    relaunch: () => ipc.invoke('relaunch'),
    ensureShortcutConfig: (shortcuts: ShortcutSetting) => ipc.invoke('ensureShortcutConfig', JSON.stringify(shortcuts)),
    ensureProxyConfig: (config: { proxy?: string }) => ipc.invoke('ensureProxy', JSON.stringify(config)),
    ensureAutoLaunch: (on: boolean) => ipc.invoke('ensureAutoLaunch', on),
    /** Remembers the path, so that the file's key can hold it: ask before asking for that key. */
    getLocalFilePath: async (file: File) => rememberFileNativePath(file, await ipc.getPathForFile(file)),

    appLog: (level: LogLevel, message: string) => ipc.invoke('appLog', JSON.stringify({ level, message })),
    exportLogs: () => ipc.invoke('exportLogs'),
    reportError: (error: PageError) => ipc.invoke('reportError', error),
    /** The main process does the tracking. */
    initTracking() {},
    async trackingEvent(name: string, params: Readonly<Record<string, unknown>>) {
      const platform = { parlane_platform_type: 'desktop', parlane_platform: await getPlatform() }
      await ipc.invoke('analyticsTrackingEvent', JSON.stringify({ name, params: { ...params, ...platform } }))
    },
  }
}
