import { addresses } from '../../addresses'

/** The ChatGPT account that an access token of OpenAI belongs to. Nobody checks its signature: the service does. */
export function extractAccountIdFromToken(accessToken: string): string | undefined {
  try {
    const [, payload = ''] = accessToken.split('.')
    const claims = JSON.parse(atob(payload.replaceAll('-', '+').replaceAll('_', '/')))
    const accountId = claims[`${addresses.openaiApiOrigin}/auth`]?.chatgpt_account_id
    return typeof accountId === 'string' && accountId ? accountId : undefined
  } catch {
    return undefined
  }
}
