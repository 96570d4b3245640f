/*
 * Builds the application of the running window in two steps. The chat application is created
 * first, over the real storage and settings, because the followers attached afterwards all need
 * it: settings effects, generation service and session effects. The result is that same
 * application with a `dispose` that also ends the followers.
 */
import { loadMessageQueues } from '../engine/queue/message-queue'
import { CurrentSessionRepository } from '../engine/sessions/session-repository'
import type { RendererApplication } from '../platform/application'
import { platform } from '../platform/desktop/platform'
import { getLogger } from '../platform/logging/logger'
import { initLastUsedModelStore, lastUsedModelStore } from '../platform/settings/last-used-models'
import { storage } from '../platform/storage'
import { beforeClosing } from '../platform/storage/closing'
import { RendererSettingsStorage } from '../platform/storage/settings-storage'
import { createChatApplication } from './chat-application'
import { startGenerationService } from './generation-service'
import { windowLifecycle } from './query-lifecycle'
import { registerSessionUiEffects } from './session-effects'
import { RendererSettingsEffects } from './settings-effects'

/** The application of the running program: over its storage, with replies, and with a main process that follows. */
export function createRendererApplication(): RendererApplication {
  const application = createChatApplication({
    queryLifecycle: windowLifecycle,
    sessionRepository: new CurrentSessionRepository(storage, platform.getSessionMetaStorage()),
    settingsStorage: new RendererSettingsStorage(storage),
    settings: { isDesktopLike: platform.isDesktopLike, logger: getLogger('settings-service') },
    lastUsedModelStore,
    bootstrapTasks: [initLastUsedModelStore, loadMessageQueues],
  })
  const settingsEffects = new RendererSettingsEffects(application.settings, platform)
  settingsEffects.start()
  const stopGenerationService = startGenerationService(application)
  const stopSessionUiEffects = registerSessionUiEffects(application)
  // Closing waits for the writes that are still under way, so a change made right before is not
  // cut off.
  const stopWaitingForWrites = beforeClosing(() => application.sessionWrites.settled())
  return {
    ...application,
    // Stands behind the spread and so replaces the inner `dispose`, which is still called, but
    // last: the followers are ended in reverse order while the application they listen to still
    // exists.
    dispose() {
      stopWaitingForWrites()
      stopSessionUiEffects()
      stopGenerationService()
      settingsEffects.stop()
      application.dispose()
    },
  }
}
