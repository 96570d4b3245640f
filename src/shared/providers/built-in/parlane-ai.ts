import { addresses } from '../../addresses'
import type { BuiltInProvider } from '../provider-definition'

/** The hosted service of Parlane's maker. People sign in to it, and it tells which models it has. */
export const parlaneAI = {
  id: 'parlane-ai',
  name: 'ParlaneAI',
  type: 'parlane-ai',
  urls: { website: addresses.siteOrigin, docs: `${addresses.siteOrigin}/docs` },
  getDisplayName: (_modelId, _settings, sessionType) => (sessionType === 'picture' ? 'ParlaneAI' : undefined),
} satisfies BuiltInProvider
