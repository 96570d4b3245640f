import type { ProviderSettings } from '../../providers/provider-records'
import type { ModelDependencies } from '../call/model-dependencies'
import { createOAuthCredentialManager } from './credential-manager'
import { createBearerOAuthFetch, createOpenAIOAuthFetch } from './signed-in-fetch'

/** Takes the place of a provider's key. */
export interface SignIn {
  fetch: typeof globalThis.fetch
  /** The token of this moment: no text that people see may quote it. */
  readonly accessToken: string | undefined
}

/** Undefined where requests carry the key. */
export function createSignIn(
  providerId: string,
  settings: ProviderSettings,
  dependencies: ModelDependencies,
): SignIn | undefined {
  const manager = createOAuthCredentialManager(providerId, settings, dependencies)
  if (!manager) return undefined
  const createFetch = providerId.startsWith('openai') ? createOpenAIOAuthFetch : createBearerOAuthFetch
  return {
    fetch: createFetch(dependencies, manager),
    get accessToken() {
      return manager.accessToken
    },
  }
}
