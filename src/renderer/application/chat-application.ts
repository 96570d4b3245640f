/*
 * Builds the chat's services in the order of their dependencies and returns them as one object
 * with a start and an end. The write coordinator sits between the session service and the
 * repository, while the query bridge caches what the service reads. The coordinator asks that
 * cache first, so these two need each other and are joined by callbacks. The generation runtime is
 * shared: the coordinator and the session service ask it whether a reply is running. `bootstrap`
 * loads the stored state and throws once `dispose` has run.
 */
import type { QueryClient } from '@tanstack/react-query'
import { SettingsService, type SettingsServiceOptions, type SettingsStorage } from '../core/settings/settings-service'
import { silenceSession } from '../engine/queue/silence-session'
import { createGenerationHooks } from '../engine/running/generation-hooks'
import { GenerationRuntimeStore } from '../engine/running/running-replies'
import { SessionEventBus } from '../engine/sessions/session-event-bus'
import type { CurrentSessionRepository } from '../engine/sessions/session-repository'
import { SessionService } from '../engine/sessions/session-service'
import { SessionWriteCoordinator } from '../engine/sessions/session-write-coordinator'
import type { RendererApplication } from '../platform/application'
import { createChatQueryClient } from '../platform/session-cache/query-client'
import { createSessionHooks } from '../platform/session-cache/session-hooks'
import { SessionQueryBridge } from '../platform/session-cache/session-query-bridge'
import type { LastUsedModelStore } from '../platform/settings/last-used-models'
import { createSettingsStore } from '../platform/settings/settings-store'
import type { QueryLifecycle } from './query-lifecycle'

/** What the services stand on: the program has its storage here, a test its own. */
export interface ChatApplicationParts {
  /** One that is handed in keeps its content when the application goes. */
  queryClient?: QueryClient
  queryLifecycle?: QueryLifecycle
  sessionRepository: CurrentSessionRepository
  settingsStorage: SettingsStorage
  settings: SettingsServiceOptions
  lastUsedModelStore: LastUsedModelStore
  /** What `bootstrap` loads beside the settings. */
  bootstrapTasks?: (() => Promise<unknown>)[]
}

/**
 * Adds these members to the platform's interface, so the object returned below has to carry them,
 * while code that knows only the platform's type can call them too.
 */
declare module '../platform/application' {
  interface RendererApplication {
    queryLifecycle?: QueryLifecycle
    /** Loads what the services need before the first screen; once for all who ask. */
    bootstrap(): Promise<void>
    /** Ends every service, for good. */
    dispose(): void
  }
}

/** Builds each service of the chat once and hands it its parts; `dispose` takes them down again. */
export function createChatApplication(parts: ChatApplicationParts): RendererApplication {
  const { queryLifecycle, sessionRepository, lastUsedModelStore, bootstrapTasks = [] } = parts
  const queryClient = parts.queryClient ?? createChatQueryClient()

  const settings = new SettingsService(parts.settingsStorage, parts.settings)
  const settingsStore = createSettingsStore(settings)

  const generationRuntime = new GenerationRuntimeStore()
  const generationHooks = createGenerationHooks(generationRuntime)

  const sessionEvents = new SessionEventBus()
  // These callbacks name `sessionQueryBridge`, a constant that gets its value only further down.
  // They may run once this function has got past that line; a call during construction would throw
  // a ReferenceError.
  const sessionWrites = new SessionWriteCoordinator(sessionRepository, {
    async readCurrentSession(id) {
      const cached = sessionQueryBridge.getCachedSession(id)
      // Only `undefined` means that the cache has no answer. A cached null is handed back as it
      // is, without asking the repository.
      return cached === undefined ? sessionRepository.getSession(id) : cached
    },
    discardCurrentSession: id => sessionQueryBridge.discardSessionCache(id),
    // Without a message id, the question is whether the session has a reply at all; the service
    // below asks about one message.
    isSessionInUse: id => generationRuntime.get(id) !== undefined,
  })
  const sessions = new SessionService(sessionRepository, sessionWrites, sessionEvents, {
    getLastUsedModels: () => lastUsedModelStore.getState(),
    isReplyRunning: (sessionId, messageId) => generationRuntime.get(sessionId, messageId) !== undefined,
    silence: silenceSession,
  })
  const sessionQueryBridge = new SessionQueryBridge(queryClient, sessions, sessionEvents)
  const sessionHooks = createSessionHooks(sessionQueryBridge.queries)

  let bootstrapping: Promise<unknown> | undefined
  let isDisposed = false

  return {
    queryClient,
    queryLifecycle,
    settings,
    settingsStore,
    lastUsedModelStore,
    generationRuntime,
    generationHooks,
    sessionEvents,
    sessionWrites,
    sessions,
    sessionQueryBridge,
    sessionHooks,

    async bootstrap() {
      if (isDisposed) throw new Error('ChatApplication has been disposed')
      // The first caller starts the loads, and later ones await the same promise, with the same
      // outcome if it rejects.
      bootstrapping ??= Promise.all([
        settingsStore.getState().hydrate(),
        sessions.initialize(),
        ...bootstrapTasks.map(load => load()),
      ])
      await bootstrapping
    },

    dispose() {
      if (isDisposed) return
      isDisposed = true
      // What was built on a service goes before it: the settings store before the settings.
      sessionQueryBridge.dispose()
      sessionWrites.dispose()
      generationRuntime.dispose()
      settingsStore.getState().destroy()
      settings.dispose()
      if (!parts.queryClient) queryClient.clear()
    },
  }
}
