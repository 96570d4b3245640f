// Firms often read what their people send, with a certificate of their own that each of their computers trusts. Node knows
// only the public authorities, so no service could be reached from there.
import { readFile } from 'node:fs/promises'
import { createSecureContext, rootCertificates, type SecureContext } from 'node:tls'
import { once } from 'es-toolkit'
import { log } from '../logging/logger'

/** Where systems keep all that they trust in one file. */
const SYSTEM_FILES = [
  '/etc/ssl/certs/ca-certificates.crt',
  '/etc/pki/tls/certs/ca-bundle.crt',
  '/etc/ssl/ca-bundle.pem',
  '/etc/ssl/cert.pem',
]

/** For connections of `undici`; made once, as it takes 50 ms. */
export const getTrust = once(async (): Promise<{ secureContext?: SecureContext }> => {
  const { SSL_CERT_FILE, NODE_EXTRA_CA_CERTS } = process.env
  const own = [await readFirst([SSL_CERT_FILE, ...SYSTEM_FILES]), await readFirst([NODE_EXTRA_CA_CERTS])]
  try {
    return { secureContext: createSecureContext({ ca: [...rootCertificates, ...own.filter(text => text !== '')] }) }
  } catch (error) {
    log.warn('The certificates of this system can not be read:', error)
    return {}
  }
})

async function readFirst(paths: readonly (string | undefined)[]): Promise<string> {
  for (const path of paths) {
    const text = path ? await readFile(path, 'utf8').catch(() => '') : ''
    if (text) return text
  }
  return ''
}
