// What was published, and the key for it. The settings keep both until people sign out.
import type { LoftwellPublication, Settings } from '../../../shared/settings/settings'
import { rendererApplication } from '../../platform/application'
import { issueLoftwellKey } from '../hosted/account'
import { authInfoStore } from '../hosted/auth-info'
import { LoftwellAuthError, type PublishResult, publishToLoftwell } from './publish-to-loftwell'

const MOST_PUBLICATIONS = 20

/** A chat that is not stored yet has none. */
const NEW_SESSION = 'new'

export interface PublishedPage {
  /** Names the page among those that models have made; code without a name is published anew each time. */
  uniqueId?: string
  sessionId?: string
}

/** Publishes a page and remembers where it is. A key that the service refuses is replaced once. */
export async function publishPage(
  { uniqueId, sessionId }: PublishedPage,
  page: { html: string; visibility: LoftwellPublication['visibility']; slug?: string },
): Promise<PublishResult> {
  const account = currentAccountEmail()
  const publish = async () => publishToLoftwell({ ...page, key: getCachedLoftwellKey() ?? (await issueKey()) })
  const result = await publish().catch(async error => {
    if (!(error instanceof LoftwellAuthError)) throw error
    rendererApplication.settings.updateSettings({ loftwellPublishKey: undefined })
    return publish()
  })
  // Who has signed out meanwhile leaves nothing behind, also for whoever has signed in since.
  if (authInfoStore.getState().getTokens() && currentAccountEmail() === account) {
    rendererApplication.settings.updateSettings(settings => notePublication(settings, { uniqueId, sessionId }, result))
  }
  return result
}

async function issueKey(): Promise<string> {
  const email = currentAccountEmail()
  const { lwKey: key } = await issueLoftwellKey()
  if (email && email === currentAccountEmail()) {
    rendererApplication.settings.updateSettings({ loftwellPublishKey: { email, key } })
  }
  return key
}

/** Only one that was issued for whoever is signed in now. */
function getCachedLoftwellKey(): string | undefined {
  const { loftwellPublishKey: cached } = rendererApplication.settings.getSettings()
  return cached && cached.email === currentAccountEmail() ? cached.key : undefined
}

/** From the access token, which nobody has checked here: it only tells accounts apart. */
function currentAccountEmail(): string | undefined {
  const payload = authInfoStore.getState().accessToken?.split('.')[1]
  if (!payload) return undefined
  try {
    const { email } = JSON.parse(atob(payload.replaceAll('-', '+').replaceAll('_', '/')))
    return typeof email === 'string' && email ? email.toLowerCase() : undefined
  } catch {
    return undefined // a token of another kind
  }
}

/** Both records change at once, so that none names a page that the other doesn't know. */
function notePublication(
  { loftwellSlugs, loftwellSessionPublications }: Settings,
  { uniqueId, sessionId }: PublishedPage,
  result: PublishResult,
): Partial<Settings> {
  const publication = { ...result, uniqueId, updatedAt: Date.now() }
  const isStored = sessionId && sessionId !== NEW_SESSION
  const others = (isStored && loftwellSessionPublications?.[sessionId]) || []
  return {
    ...(uniqueId && { loftwellSlugs: { ...loftwellSlugs, [uniqueId]: result.slug } }),
    ...(isStored && {
      loftwellSessionPublications: {
        ...loftwellSessionPublications,
        [sessionId]: [publication, ...others.filter(({ slug }) => slug !== result.slug)].slice(0, MOST_PUBLICATIONS),
      },
    }),
  }
}

/** The pages that this one can replace, the latest first, and the one that it was last published as. */
export function getKnownPages(
  { loftwellSlugs, loftwellSessionPublications }: Settings,
  { uniqueId, sessionId }: PublishedPage,
): { pages: LoftwellPublication[]; ownSlug?: string } {
  const pages = loftwellSessionPublications?.[sessionId ?? NEW_SESSION] ?? []
  const ownSlug = uniqueId ? loftwellSlugs?.[uniqueId] : undefined
  if (!ownSlug || pages.some(({ slug }) => slug === ownSlug)) return { pages, ownSlug }
  return { pages: [{ slug: ownSlug, url: '', visibility: 'unlisted', uniqueId, updatedAt: 0 }, ...pages], ownSlug }
}
