// The files of a backup may get new names, where others are stored under theirs, and some were never in it.
import { omit } from 'es-toolkit'
import type { CopilotPictures } from '../../../shared/backup/references'
import { isStorageKey } from '../../../shared/backup/references'
import { changeSessionMessages } from '../../../shared/backup/session-messages'
import { isRecord } from '../../../shared/records'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { resetRagState } from '../../../shared/session/long-file-state'
import type { Message, MessageContentPart, MessageFile, MessageToolCallPart } from '../../../shared/session/message'
import type { ImageSource, Session, SessionMetaRecord } from '../../../shared/session/session'
import { migrateSession, type StoredSession } from '../session/migrate-session'

/** Where a stored file is now; undefined when it is nowhere. */
export type FindKey = (storageKey: string) => string | undefined

/** Nobody searches a long file in a plain browser: its text goes to the model as it is. */
export function withoutSearchedFiles(session: Session): Session {
  return changeSessionMessages(session, message => {
    const files = message.files?.map(file =>
      file.ragMode === 'session-retrieval' ? { ...file, ragMode: 'inline' as const } : file,
    )
    return files ? { ...message, files } : message
  })
}

/** Takes chats of any version. */
export function restoreSessionResourceKeys(stored: StoredSession, findKey: FindKey): Session {
  const session = migrateSession(stored)
  return changeSessionMessages(restorePictures(session, findKey), message =>
    restoreMessageResourceKeys(message, findKey),
  )
}

export const restoreSessionMetaResourceKeys = (meta: SessionMetaRecord, findKey: FindKey): SessionMetaRecord =>
  restorePictures(meta, findKey)

export function restoreMessageResourceKeys(message: Message, findKey: FindKey): Message {
  const { files, links, contentParts } = message
  return {
    ...message,
    ...(files && { files: files.map(file => restoreFile(file, findKey)) }),
    ...(links && { links: links.map(link => replaceKey(link, 'storageKey', findKey)) }),
    contentParts: contentParts.flatMap(part => restorePart(part, findKey)),
  }
}

export function restoreImageResourceKeys(record: ImageGeneration, findKey: FindKey): ImageGeneration {
  const restore = (source: string) => (isStorageKey(source) && findKey(source)) || source
  return {
    ...record,
    generatedImages: record.generatedImages.map(restore),
    referenceImages: record.referenceImages.map(restore),
  }
}

export function restoreSettingsResourceKeys<Settings extends object>(settings: Settings, findKey: FindKey): Settings {
  const keys = ['userAvatarKey', 'defaultAssistantAvatarKey', 'backgroundImageKey'] as (keyof Settings)[]
  return keys.reduce((changed, name) => replaceKey(changed, name, findKey), settings)
}

export function restoreCopilotResourceKeys<Copilot extends CopilotPictures>(
  copilot: Copilot,
  findKey: FindKey,
): Copilot {
  const { avatar, backgroundImage, screenshots } = copilot
  return {
    ...copilot,
    ...(avatar && { avatar: restoreSource(avatar, findKey) }),
    ...(backgroundImage && { backgroundImage: restoreSource(backgroundImage, findKey) }),
    ...(screenshots && { screenshots: screenshots.flatMap(source => restoreSource(source, findKey) ?? []) }),
  }
}

function restorePictures<Record extends Pick<Session, 'assistantAvatarKey' | 'backgroundImage'>>(
  record: Record,
  findKey: FindKey,
): Record {
  const restored = replaceKey(record, 'assistantAvatarKey', findKey)
  if (!record.backgroundImage) return restored
  const backgroundImage = restoreSource(record.backgroundImage, findKey)
  return backgroundImage ? { ...restored, backgroundImage } : (omit(restored, ['backgroundImage']) as Record)
}

function restoreSource(source: ImageSource, findKey: FindKey): ImageSource | undefined {
  if (source.type !== 'storage-key' || !isStorageKey(source.storageKey)) return source
  const storageKey = findKey(source.storageKey)
  return storageKey === undefined ? undefined : { ...source, storageKey }
}

/** Without a place on this machine, which no backup has: a model would read whatever somebody has put there. */
const restoreFile = (file: MessageFile, findKey: FindKey): MessageFile =>
  resetRagState(replaceKey(replaceKey(omit(file, ['localPath']), 'storageKey', findKey), 'rawStorageKey', findKey))

function restorePart(part: MessageContentPart, findKey: FindKey): MessageContentPart[] {
  if (part.type === 'image') {
    const { storageKey = '' } = replaceKey(part, 'storageKey', findKey)
    // The address of a picture stays when its copy is gone.
    return storageKey || part.url || !part.storageKey ? [{ ...part, storageKey }] : []
  }
  if (part.type !== 'tool-call') return [part]
  const ended = endWaitingCall(part)
  const restored = replaceKey(replaceKey(ended, 'resultStorageKey', findKey), 'resultImageStorageKey', findKey)
  if (part.resultImageStorageKey) {
    return [restored.resultImageStorageKey ? restored : omit(restored, ['resultImageMediaType'])]
  }
  return isRecord(part.result) && 'image_storage_key' in part.result
    ? [{ ...restored, result: replaceKey(part.result, 'image_storage_key', findKey) }]
    : [restored]
}

/** People would let it go on with one click, and somebody else may have written what it does. */
function endWaitingCall(part: MessageToolCallPart): MessageToolCallPart {
  if (part.state !== 'call' && part.state !== 'paused') return part
  return { ...omit(part, ['pauseReason']), state: 'error', result: { error: 'Tool execution stopped by user.' } }
}

/** What is no key of a stored file, such as an address in its place, stays as it is. */
function replaceKey<Record extends object>(record: Record, name: keyof Record, findKey: FindKey): Record {
  const key = record[name]
  if (!isStorageKey(key)) return record
  const found = findKey(key)
  return found === undefined ? (omit(record, [name]) as unknown as Record) : { ...record, [name]: found }
}
