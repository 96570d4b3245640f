/*
 * Remembers one provider and model pair for each of three uses, in a zustand store that writes
 * itself to the given storage on every change. The shared store starts without reading that
 * storage, so it holds no choice until it is rehydrated or a setter runs.
 */
import { z } from 'zod'
import { type PersistStorage, persist } from 'zustand/middleware'
import { createStore, type StoreApi } from 'zustand/vanilla'
import { lenient } from '../../../shared/lenient'
import { loadOnce } from '../ui-state/load-once'
import { keepInLocalStorage } from '../ui-state/local-storage'

const ModelSchema = z.object({ provider: z.string(), modelId: z.string() })
export const LastUsedModelsSchema = z.object({
  chat: lenient(ModelSchema),
  picture: lenient(ModelSchema),
  task: lenient(ModelSchema),
})
export type LastUsedModels = z.infer<typeof LastUsedModelsSchema>

interface LastUsedModelState extends LastUsedModels {
  setChatModel(provider: string, modelId: string): void
  setPictureModel(provider: string, modelId: string): void
  setTaskModel(provider: string, modelId: string): void
}

/**
 * Rehydrating may finish at once or later, depending on whether the storage is synchronous, so
 * callers must allow for both.
 */
export type LastUsedModelStore = StoreApi<LastUsedModelState> & { persist: { rehydrate(): Promise<void> | void } }

declare module '../application' {
  interface RendererApplication {
    lastUsedModelStore: LastUsedModelStore
  }
}

export const LAST_USED_MODEL_PERSIST_KEY = 'last-used-model'
/**
 * No migrate function is given to persist, so a state stored under another version number is not
 * taken over: raising this drops the saved choices.
 */
export const LAST_USED_MODEL_PERSIST_VERSION = 0

/** The model last chosen for chats, pictures and tasks; new ones begin with it. */
export function createLastUsedModelStore(
  storage: PersistStorage<LastUsedModels>,
  skipHydration: boolean,
): LastUsedModelStore {
  return createStore<LastUsedModelState>()(
    persist(
      set => ({
        // Zustand merges what is set into the state, so the other two choices stay.
        setChatModel: (provider, modelId) => set({ chat: { provider, modelId } }),
        setPictureModel: (provider, modelId) => set({ picture: { provider, modelId } }),
        setTaskModel: (provider, modelId) => set({ task: { provider, modelId } }),
      }),
      {
        name: LAST_USED_MODEL_PERSIST_KEY,
        version: LAST_USED_MODEL_PERSIST_VERSION,
        storage,
        // Keeps the setters out of what is stored.
        partialize: ({ chat, picture, task }) => ({ chat, picture, task }),
        skipHydration,
      },
    ),
  )
}

export const lastUsedModelStore = createLastUsedModelStore(keepInLocalStorage(LastUsedModelsSchema), true)

export const initLastUsedModelStore = loadOnce(lastUsedModelStore)
