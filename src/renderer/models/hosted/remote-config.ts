// What the hosted service says of itself and to its users.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { askHostedService } from './hosted-requests'

/** A value that the service doesn't give, or not in this form, is absent. */
const RemoteConfigSchema = z.object({
  /** Whether the service recommends itself where a provider lacks something. */
  setting_parlaneai_first: lenient(z.boolean()),
  /** The models that knowledge bases use with the service's key, as "provider:model". */
  knowledge_base_models: lenient(
    z.object({ embedding: z.string(), vision: lenient(z.string()), rerank: lenient(z.string()) }),
  ),
})
export type HostedRemoteConfig = z.infer<typeof RemoteConfigSchema>

/** Asks now, and answers with a record that holds the key; `getRemoteConfig` reads what was last heard. */
export async function fetchRemoteConfig<Key extends keyof HostedRemoteConfig>(
  key: Key,
): Promise<Pick<HostedRemoteConfig, Key>> {
  const url = `${addresses.apiOrigin}/api/remote_config/${key}`
  const answer = z.object({ data: RemoteConfigSchema })
  return (await askHostedService(url, answer, { method: 'GET', retry: 3 })).data
}

const AnnouncementSchema = z.object({
  markdown: z.string(),
  buttons: z.array(z.object({ label: z.string(), url: z.string() })).catch([]),
})
export type Announcement = z.infer<typeof AnnouncementSchema>

/** What the service wants to tell this installation; null when there is nothing. */
export async function getDialogConfig(request: {
  uuid: string
  language: string
  version: string
}): Promise<Announcement | null> {
  const answer = z.object({ data: AnnouncementSchema.nullish() })
  const { data } = await askHostedService(`${addresses.apiOrigin}/api/dialog_config`, answer, {
    body: request,
    retry: 3,
  })
  return data ?? null
}
