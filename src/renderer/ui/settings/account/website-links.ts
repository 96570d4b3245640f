// Links to the web site of Parlane's maker, which people open signed in.
import { addresses } from '../../../../shared/addresses'
import { getWebAuthToken } from '../../../models/hosted/account'
import { authInfoStore } from '../../../models/hosted/auth-info'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'

const log = getLogger('website-links')

/** The languages of the site, as its paths name them. */
const SUPPORTED_LOCALES = ['en', 'zh', 'zh-TW', 'ja', 'de', 'fr', 'ru', 'pt-PT', 'es', 'it-IT', 'ar', 'nb-NO', 'sv']
const LOCALE_ALIASES = new Map([
  ['zh-Hans', 'zh'],
  ['zh-Hant', 'zh-TW'],
])
const DEFAULT_LOCALE = 'en'

/** Opens a page of the site, or any other address, in the system's browser. Only the site gets to know who comes. */
export async function openLinkWithAuth(target: string): Promise<void> {
  const url = normalizeTargetUrl(target)
  await platform.openLink(await signedInLink(url))
}

async function signedInLink(url: URL): Promise<string> {
  if (url.origin !== new URL(addresses.siteOrigin).origin || !authInfoStore.getState().getTokens()) return url.href
  try {
    return buildLoginCompleteUrl(url, await getWebAuthToken())
  } catch (error) {
    log.error('Failed to generate web auth token, falling back to direct link:', error)
    return url.href
  }
}

export const normalizeTargetUrl = (target: string) => new URL(target, addresses.siteOrigin)

export function getLocaleFromTargetUrl({ pathname }: URL): string {
  const names = pathname.split('/').map(name => LOCALE_ALIASES.get(name) ?? name)
  return names.find(name => SUPPORTED_LOCALES.includes(name)) ?? DEFAULT_LOCALE
}

/** The site signs people in by the token, which counts once, and leads them on. */
export function buildLoginCompleteUrl(target: URL, token: string): string {
  const url = new URL(`/${getLocaleFromTargetUrl(target)}/login/complete`, target)
  url.search = new URLSearchParams({ web_auth_token: token, redirect: target.href }).toString()
  return url.href
}
