import type { StoreApi } from 'zustand/vanilla'

interface StoredStore<State> extends Pick<StoreApi<State>, 'getState'> {
  persist: { rehydrate(): Promise<void> | void }
}

/** One load for all who ask. It ends in every case: with nothing readable stored the store keeps its defaults. */
export function loadOnce<State>(store: StoredStore<State>): () => Promise<State> {
  let loading: Promise<State> | undefined
  const load = async () => {
    await store.persist.rehydrate()
    return store.getState()
  }
  return () => {
    loading ??= load()
    return loading
  }
}
