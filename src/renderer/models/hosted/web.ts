// The web by way of the hosted service: it searches, and it reads pages.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { askHostedService } from './hosted-requests'

/** Absent fields read as empty. */
const text = z.string().catch('')
const FoundSchema = z.object({
  data: z.object({ links: z.array(z.object({ title: text, url: text, content: text })) }),
})
const PageSchema = z.object({ data: z.object({ title: text, content: text }) })

export async function searchWithParlaneAI(serviceKey: string, query: string, signal?: AbortSignal) {
  const request = { headers: { Authorization: serviceKey }, body: { query }, signal }
  return (await askHostedService(`${addresses.apiOrigin}/api/tool/web-search`, FoundSchema, request)).data.links
}

/** The title and the readable text of one page. */
export async function parseUserLinkPro({ serviceKey, url, signal }: ReadRequest) {
  const body = { serviceKey, url, returnContent: true }
  const request = { headers: { Authorization: serviceKey }, body, signal }
  return (await askHostedService(`${addresses.apiOrigin}/api/links/parse`, PageSchema, request)).data
}

interface ReadRequest {
  serviceKey: string
  url: string
  signal?: AbortSignal
}
