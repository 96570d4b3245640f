import { sanitizeUrl } from '@braintree/sanitize-url'

/** Nothing for an address that could run a script, the address as it was written for any other. */
export function sanitizeAddress(address: string, use: 'link' | 'picture'): string | undefined {
  if (use === 'picture' && /^data:image\//i.test(address)) return address
  // The library only judges: what it gives back has escapes decoded.
  return sanitizeUrl(address) === 'about:blank' ? undefined : address
}
