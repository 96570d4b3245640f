import { addresses } from '../../addresses'

/** A router of models that knows its partners by a code. There is none yet. */
const PARTNER = { domain: '', header: 'APP-Code', code: '' }

/** What some services want to know about the program that asks. */
export function getHostHeaders(apiHost: string): Record<string, string> {
  const hostname = hostnameOf(apiHost)
  if (isWithin(hostname, hostnameOf(addresses.openrouterOrigin))) {
    return { 'HTTP-Referer': addresses.siteOrigin, 'X-Title': 'ParlaneAI' }
  }
  return PARTNER.domain && isWithin(hostname, PARTNER.domain) ? { [PARTNER.header]: PARTNER.code } : {}
}

const hostnameOf = (url: string) => (URL.canParse(url) ? new URL(url).hostname : '')

const isWithin = (hostname: string, domain: string) => hostname === domain || hostname.endsWith(`.${domain}`)
