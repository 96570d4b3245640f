// What signing in and out means for the rest of the program.
import { queryOptions } from '@tanstack/react-query'
import { rendererApplication } from '../../platform/application'
import { getLogger } from '../../platform/logging/logger'
import { getUserProfile } from './account'
import { type AuthTokens, authInfoStore } from './auth-info'
import { hostedModelsQuery } from './use-parlane-ai-models'

const logger = getLogger('account')

const DAY = 24 * 3_600_000

/** The key from before the sign-in. It may belong to somebody else, but until the account brings one it is all there is. */
let earlierKey: string | undefined

/**
 * Who is signed in. Brings the key that hosted models, search and parsing ask for, unless people have entered one since they
 * signed in.
 */
export const userProfileQuery = queryOptions({
  queryKey: ['userProfile'],
  async queryFn({ signal }) {
    const profile = await getUserProfile(signal)
    signal.throwIfAborted() // for somebody who has signed out by now
    const { settings } = rendererApplication
    const { serviceKey } = settings.getSettings()
    if (profile.service_key && (!serviceKey || serviceKey === earlierKey)) {
      settings.updateSettings({ serviceKey: profile.service_key })
      earlierKey = undefined
    }
    return profile
  },
  staleTime: 0,
  gcTime: DAY,
  retry: false,
})

/** Fails when the tokens can't be stored; the key follows on its own, whatever page is open. */
export async function signIn(tokens: AuthTokens): Promise<void> {
  await authInfoStore.getState().setTokens(tokens)
  earlierKey = rendererApplication.settings.getSettings().serviceKey
  void fetchServiceKey()
}

/** For a start, too: the last run may have ended before the key was there. */
export async function completeSignIn(): Promise<void> {
  await authInfoStore.hydrate()
  const isSignedIn = authInfoStore.getState().getTokens() !== undefined
  if (isSignedIn && !rendererApplication.settings.getSettings().serviceKey) void fetchServiceKey()
}

/** And the models that it opens, so that a picker has them at once. */
async function fetchServiceKey(): Promise<void> {
  const { queryClient, settings } = rendererApplication
  try {
    await queryClient.fetchQuery(userProfileQuery)
    const { language, serviceKey } = settings.getSettings()
    if (serviceKey) await queryClient.fetchQuery(hostedModelsQuery(language, serviceKey))
  } catch (error) {
    logger.warn('The profile or the models could not be fetched:', error)
  }
}

/** With the key goes what was published for this account. */
export async function signOut(): Promise<void> {
  const { settings, queryClient } = rendererApplication
  settings.updateSettings({
    serviceKey: undefined,
    loftwellPublishKey: undefined,
    loftwellSlugs: undefined,
    loftwellSessionPublications: undefined,
  })
  const cleared = authInfoStore.getState().clearTokens()
  // At once: a profile that arrives while the tokens are taken off the disk would bring the key back.
  queryClient.removeQueries({ queryKey: userProfileQuery.queryKey })
  await cleared
}
