// The copilots that the hosted service publishes, and what it hears of their use.
import { z } from 'zod'
import { addresses } from '../../../shared/addresses'
import { lenient } from '../../../shared/lenient'
import { ImageSourceSchema } from '../../../shared/session/session'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import { askHostedService, tellHostedServiceOnce } from './hosted-requests'

const logger = getLogger('remote-api')

/** What a picture may be loaded from. A longer one would not fit into the address that takes the copilot to its chat. */
const PictureAddressSchema = z
  .string()
  .max(50_000)
  .regex(/^(https?:|data:image\/|blob:)/i)

const PictureSchema = ImageSourceSchema.refine(
  source => source.type !== 'url' || PictureAddressSchema.safeParse(source.url).success,
)

/** What is wrong in a list costs only itself. */
const listOf = <Entry extends z.ZodType>(entry: Entry) =>
  lenient(
    z.array(z.unknown()).transform(entries =>
      entries.flatMap(value => {
        const { success, data } = entry.safeParse(value)
        return success ? [data] : []
      }),
    ),
  )

/** Somebody else has written it, which its chats have to know. */
const PublishedCopilotSchema = z
  .object({
    id: z.string().min(1).max(200),
    name: z.string().max(1000),
    prompt: z.string(),
    description: lenient(z.string()),
    avatar: lenient(PictureSchema),
    picUrl: lenient(PictureAddressSchema),
    backgroundImage: lenient(PictureSchema),
    tags: listOf(z.string()),
    screenshots: listOf(PictureSchema),
    createdAt: lenient(
      z
        .union([z.string(), z.number()])
        .pipe(z.coerce.date())
        .transform(date => date.getTime()),
    ),
  })
  .transform(copilot => ({ ...copilot, isToldByOthers: true }))
export type PublishedCopilot = z.infer<typeof PublishedCopilotSchema>

const CopilotPageSchema = z.object({ data: listOf(PublishedCopilotSchema), next_cursor: lenient(z.string()) })
const TagsSchema = z.object({ data: listOf(z.string()) })

export interface CopilotListRequest {
  limit: number
  /** That of the page before; the first one has none. */
  cursor?: string
  tag?: string
  search?: string
}

export async function listCopilotsByCursor(lang: string, request: CopilotListRequest, signal?: AbortSignal) {
  const body = { lang, ...request }
  const url = `${addresses.apiOrigin}/api/system_copilots/list`
  const { data = [], next_cursor } = await askHostedService(url, CopilotPageSchema, { body, retry: 3, signal })
  return { copilots: data, nextCursor: next_cursor || undefined }
}

export async function listCopilotTags(language: string, signal?: AbortSignal): Promise<string[]> {
  const url = `${addresses.apiOrigin}/api/system_copilots/tags/${encodeURIComponent(language)}`
  const { data = [] } = await askHostedService(url, TagsSchema, { method: 'GET', retry: 3, signal })
  return [...new Set(data)]
}

/** Counts that a copilot was used, for people who agreed to it. Nobody waits for it. */
export async function recordCopilotUsage(usage: {
  id: string
  action: 'use_copilot' | 'create_session'
}): Promise<void> {
  if (!rendererApplication.settings.getSettings().allowReportingAndTracking) return
  try {
    const { uuid } = await platform.getConfig()
    await tellHostedServiceOnce(`${addresses.apiOrigin}/api/system_copilots/record_usage`, {
      ...usage,
      device_id: uuid,
    })
  } catch (error) {
    logger.warn('[recordCopilotUsage] failed', error)
  }
}
