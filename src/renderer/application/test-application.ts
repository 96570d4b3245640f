// The application as the program builds it, over storage of its own: for tests that draw screens or use its services.
import type { SettingsStorage } from '../core/settings/settings-service'
import { CurrentSessionRepository } from '../engine/sessions/session-repository'
import type { RendererApplication } from '../platform/application'
import { IndexedDBSessionMetaStorage } from '../platform/databases/session-meta-storage'
import { createLastUsedModelStore, LastUsedModelsSchema } from '../platform/settings/last-used-models'
import { storage } from '../platform/storage'
import { keepInLocalStorage } from '../platform/ui-state/local-storage'
import { createChatApplication } from './chat-application'

interface TestParts {
  /** The stored settings record. */
  settings?: unknown
  settingsStorage?: Partial<SettingsStorage>
}

export function createTestApplication({ settings = null, settingsStorage }: TestParts = {}): RendererApplication {
  let stored = settings
  return createChatApplication({
    sessionRepository: new CurrentSessionRepository(
      storage,
      new IndexedDBSessionMetaStorage(`test-${crypto.randomUUID()}`),
    ),
    settingsStorage: {
      read: async () => stored,
      write: async value => {
        stored = value
      },
      remove: async () => {
        stored = null
      },
      flush: async () => {},
      keep: async () => {},
      ...settingsStorage,
    },
    settings: { isDesktopLike: true },
    lastUsedModelStore: createLastUsedModelStore(keepInLocalStorage(LastUsedModelsSchema), false),
  })
}
