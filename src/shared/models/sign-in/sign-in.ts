/*
 * Joins one credential manager to a `fetch` that puts its token on requests. Both members of the
 * result share that manager, so a renewal or a refusal during a request shows in `accessToken`
 * afterwards.
 */
import type { ProviderSettings } from '../../providers/provider-records'
import type { SignIn } from '../call/model-call'
import type { ModelDependencies } from '../call/model-dependencies'
import { createOAuthCredentialManager } from './credential-manager'
import { createBearerOAuthFetch, createOpenAIOAuthFetch } from './signed-in-fetch'

/** Undefined where requests carry the key. */
export function createSignIn(
  providerId: string,
  settings: ProviderSettings,
  dependencies: ModelDependencies,
): SignIn | undefined {
  const manager = createOAuthCredentialManager(providerId, settings, dependencies)
  if (!manager) return undefined
  // Covers `openai` and `openai-responses`. Other ids with this prefix have no entry in the
  // sign-in map and have already left above.
  const createFetch = providerId.startsWith('openai') ? createOpenAIOAuthFetch : createBearerOAuthFetch
  return {
    fetch: createFetch(dependencies, manager),
    // A getter rather than a copied value, because the token changes on renewal and becomes
    // undefined once it is cleared.
    get accessToken() {
      return manager.accessToken
    },
  }
}
