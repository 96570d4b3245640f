/*
 * Turns the questions and answers of picture chats into records for the history of images. The
 * step picks the chats of type picture from the list, loads them one after the other and hands the
 * records of each to addImages before it goes on to the next. Within a chat, a user message with
 * text is paired with the assistant message that follows it, and kept if that answer holds
 * pictures.
 */
import { sha256Hex } from '../../../../shared/backup/checksum'
import { ModelProviderEnum } from '../../../../shared/providers/provider-records'
import type { ImageGeneration } from '../../../../shared/session/image-generation'
import type { Message } from '../../../../shared/session/message'
import type { Session, SessionMeta } from '../../../../shared/session/session'
import { migrateMessage, type StoredMessage } from '../../../core/session/migrate-message'
import { getLogger } from '../../logging/logger'
import { StorageKey, StorageKeyGenerator } from '../../storage/storage-keys'
import type { MigrationData } from './migration-step'

const log = getLogger('migration')

/** Pictures were once made in chats of their own. These stay; the history of images gets what was made in them. */
export async function migrate_13_to_14(data: MigrationData): Promise<boolean> {
  const entries = await data.getData<SessionMeta[]>(StorageKey.ChatSessionsList, [])
  const pictureChats = entries.filter(({ type }) => type === 'picture')
  log.info(`migrate_13_to_14, total sessions: ${entries.length}`)
  log.info(`migrate_13_to_14, picture sessions: ${pictureChats.length}`)
  if (pictureChats.length === 0) return false

  let count = 0
  for (const { id } of pictureChats) {
    const session = await data.getData<Session | null>(StorageKeyGenerator.session(id), null)
    // The list may name a chat that is not stored or has no messages; the others still get their
    // turn.
    if (!session?.messages) continue
    const records = await readImageRecords(session)
    await data.addImages(records)
    count += records.length
  }
  log.info(`migrate_13_to_14, migrated ${count} image generation records`)
  return false
}

/** Nothing of a chat that can't be read. */
async function readImageRecords({ id, messages: stored, settings }: Session): Promise<ImageGeneration[]> {
  const records: ImageGeneration[] = []
  try {
    // All messages are converted before the first record is made, so one that throws here leaves
    // the chat without records, and the step goes on with the next chat.
    const messages = (stored as StoredMessage[]).map(migrateMessage)
    for (const [index, message] of messages.entries()) {
      // The search runs to the end of the chat: in user, user, assistant both questions get the
      // same answer.
      const answer = message.role === 'user' && messages.slice(index).find(({ role }) => role === 'assistant')
      const prompt = message.contentParts.find(part => part.type === 'text')?.text
      const generatedImages = answer ? listPictures(answer) : []
      if (!answer || !prompt || generatedImages.length === 0) continue
      // This is the last record kept, not the last message, so questions without pictures leave no
      // gap in the chain of parents. The first record gets no parentIds at all.
      const previous = records.at(-1)
      records.push({
        id: await nameRecord(`${id}/${index}`),
        prompt,
        referenceImages: listPictures(message),
        generatedImages,
        createdAt: answer.timestamp ?? Date.now(),
        model: {
          provider: settings?.provider ?? ModelProviderEnum.ParlaneAI,
          modelId: settings?.modelId ?? 'DALL-E-3',
        },
        dalleStyle: settings?.dalleStyle,
        imageGenerateNum: settings?.imageGenerateNum,
        status: 'done',
        ...(previous && { parentIds: [previous.id] }),
      })
    }
  } catch (error) {
    log.error(`migrate_13_to_14, failed to migrate session: ${id}`, error)
  }
  return records
}

/**
 * An empty array vanishes in flatMap, so a picture without a storageKey counts as none.
 */
const listPictures = ({ contentParts }: Message): string[] =>
  contentParts.flatMap(part => (part.type === 'image' && part.storageKey ? part.storageKey : []))

/** The same UUID for the same question, so that a second run after an interrupted one adds nothing twice. */
async function nameRecord(place: string): Promise<string> {
  const hash = await sha256Hex(new TextEncoder().encode(place))
  // Of the 64 hex digits the first 32 are used: 8, 4, one replaced, 3, one replaced, 3 and 12. The
  // replaced ones become 4 and 8, the version and variant marks of a UUID, and the rest is cut
  // off.
  return hash.replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12}).*$/, '$1-$2-4$3-8$4-$5')
}
