/*
 * Passes changed shortcuts, proxy and autostart settings on to the host. Between `start` and
 * `stop` a subscription compares the new settings with the previous ones and calls the host only
 * for what differs.
 */
import type { Settings } from '../../shared/settings/settings'
import type { SettingsService } from '../core/settings/settings-service'
import type { Platform } from '../platform/desktop/create-platform'
import { getLogger } from '../platform/logging/logger'

type Telling = 'ensureShortcutConfig' | 'ensureProxyConfig' | 'ensureAutoLaunch'
export type SettingsEffectsHost = { [Name in Telling]: (...told: Parameters<Platform[Name]>) => Promise<unknown> }

const logger = getLogger('settings-effects')

/** Tells the main process when settings change that it acts on. */
export class RendererSettingsEffects {
  private unsubscribe: (() => void) | undefined

  constructor(
    private readonly settings: SettingsService,
    private readonly host: SettingsEffectsHost,
  ) {}

  start() {
    // A second `start` keeps the subscription there is, so no change is told twice.
    this.unsubscribe ??= this.settings.subscribe((settings, previous) => {
      // Nothing is awaited: each call gets its own `catch`, so one failure is logged without
      // holding up the others.
      for (const telling of this.tellChanges(settings, previous)) {
        telling.catch(error => logger.error('The main process could not follow a change of the settings:', error))
      }
    })
  }

  stop() {
    this.unsubscribe?.()
    this.unsubscribe = undefined
  }

  /**
   * Compares by identity, so a shortcuts object rebuilt with equal contents is told again.
   */
  private *tellChanges(settings: Settings, previous: Settings): Generator<Promise<unknown>> {
    const { shortcuts, proxy, autoLaunch } = settings
    if (shortcuts !== previous.shortcuts) yield this.host.ensureShortcutConfig(shortcuts)
    if (proxy !== previous.proxy) yield this.host.ensureProxyConfig({ proxy })
    if (autoLaunch !== previous.autoLaunch) yield this.host.ensureAutoLaunch(autoLaunch)
  }
}
