/*
 * Maps the image commands to their handlers: one orders pictures, the others read stored records
 * or the catalog. Status and history both look through the calling chat first, so that
 * describeRecord can leave out pictures that people already see there.
 */
import { getImageTask } from '../../../core/agent-texts/image-task'
import { listImageModelCatalog } from '../../../models/hosted/image-model-catalog'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import {
  type CommandCall,
  type DomainCommands,
  ParlaneCliUsageError,
  readCursor,
  readShortLimit,
  requirePositional,
} from './command-line'
import { describeRecord } from './describe-record'
import { generateImages } from './generate-images'

export const imageCommands: DomainCommands = {
  'image generate': generateImages,

  async 'image status'(parsed, call) {
    const id = requirePositional(parsed, 'Missing image generation record id.')
    const record = await platform.getImageGenerationStorage().getById(id)
    if (!record) throw new ParlaneCliUsageError(`Image generation record not found: ${id}`)
    return describeRecord(record, (await listShownRecords(call)).has(id))
  },

  async 'image history'(parsed, call) {
    const [limit, cursor] = [readShortLimit(parsed), readCursor(parsed)]
    const { items, nextCursor, total } = await platform.getImageGenerationStorage().getPage(cursor, limit)
    // Read once for the whole page, then each record is looked up in the set.
    const shown = await listShownRecords(call)
    return {
      scope: 'global',
      items: items.map(record => describeRecord(record, shown.has(record.id))),
      nextCursor,
      total,
    }
  },

  async 'image models'() {
    const models = await listImageModelCatalog()
    // The first entry is also what completeChoice takes when nothing is named, so the default told
    // here matches what is ordered.
    return { models, defaultModel: models[0] ?? null }
  },
}

/** Those whose pictures people see in the conversation. */
async function listShownRecords(call: CommandCall | undefined): Promise<Set<string>> {
  // Without a call or a stored session the set stays empty, and no picture counts as shown.
  const session = call && (await rendererApplication.sessionQueryBridge.getSession(call.sessionId))
  const parts = session?.messages.flatMap(({ contentParts }) => contentParts) ?? []
  // Parts without an image task yield an empty list, which flatMap drops.
  return new Set(parts.flatMap(part => getImageTask(part)?.recordId ?? []))
}
