// Who is signed in to the hosted service: two tokens, which the page keeps encrypted in its own storage.
import { Mutex } from 'es-toolkit'
import { z } from 'zod'
import { createStore } from 'zustand/vanilla'
import { AUTH_INFO_PERSIST_KEY, AUTH_INFO_PERSIST_VERSION } from '../../core/auth-info-key'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage'

export interface AuthTokens {
  accessToken: string
  refreshToken: string
}

export interface AuthInfo {
  accessToken: string | null
  refreshToken: string | null
  /** Resolves when they are on disk, and they count from then on. */
  setTokens(tokens: AuthTokens): Promise<void>
  /** For a refresh: whoever has signed out or in again meanwhile keeps what is there now. Never fails. */
  replaceTokens(spentRefreshToken: string, tokens: AuthTokens): Promise<void>
  clearTokens(): Promise<void>
  /** Nothing when one of them is missing. */
  getTokens(): AuthTokens | undefined
}

/** Where the encrypted text is. What has resolved is on disk. */
export interface TokenStorage {
  read(): Promise<string | null>
  write(text: string | null): Promise<void>
}

const logger = getLogger('auth-info')

const KeptSchema = z.object({ state: z.object({ accessToken: z.string().min(1), refreshToken: z.string().min(1) }) })

export function createAuthInfoStore(tokenStorage: TokenStorage) {
  const writing = new Mutex()
  let loading: Promise<void> | undefined

  const store = createStore<AuthInfo>()((set, get) => ({
    accessToken: null,
    refreshToken: null,
    async setTokens(tokens) {
      await write(() => tokens)
      set(tokens)
    },
    async replaceTokens(spentRefreshToken, tokens) {
      if (get().refreshToken !== spentRefreshToken) return
      set(tokens) // at once, as the service takes the spent one no more
      await write(get().getTokens).catch(error => logger.error('New tokens could not be stored:', error))
    },
    async clearTokens() {
      set({ accessToken: null, refreshToken: null })
      await write(get().getTokens)
    },
    getTokens() {
      const { accessToken, refreshToken } = get()
      return accessToken && refreshToken ? { accessToken, refreshToken } : undefined
    },
  }))

  /** One after the other, and each writes what counts when its turn comes. */
  async function write(getTokens: () => AuthTokens | undefined): Promise<void> {
    await writing.acquire()
    try {
      const state = getTokens()
      await tokenStorage.write(state ? JSON.stringify({ state, version: AUTH_INFO_PERSIST_VERSION }) : null)
    } finally {
      writing.release()
    }
  }

  /** A text that can't be opened stays: its key may be there again at the next start. */
  async function load(): Promise<void> {
    try {
      const text = await tokenStorage.read()
      const kept = text ? KeptSchema.safeParse(JSON.parse(text)).data : undefined
      if (kept && !store.getState().getTokens()) store.setState(kept.state)
    } catch (error) {
      logger.error('The tokens of the hosted service could not be read:', error)
    }
  }

  return Object.assign(store, {
    /** Once for all who ask. Without readable tokens nobody is signed in. */
    hydrate(): Promise<void> {
      loading ??= load()
      return loading
    },
  })
}

export const authInfoStore = createAuthInfoStore({
  async read() {
    const encrypted = await storage.getItem<string | null>(AUTH_INFO_PERSIST_KEY, null)
    return encrypted && platform.decryptSecret(encrypted)
  },
  async write(text) {
    if (text === null) await storage.removeItem(AUTH_INFO_PERSIST_KEY)
    else await storage.setItemNow(AUTH_INFO_PERSIST_KEY, await platform.encryptSecret(text))
  },
})
