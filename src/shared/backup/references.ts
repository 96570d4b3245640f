// Which stored files do chats, settings and copilots use?
import { isTextFilePath } from '../files/file-kinds'
import type { ImageGeneration } from '../session/image-generation'
import type { Message, MessageFile, MessagePicture } from '../session/message'
import type { ImageSource, Session } from '../session/session'
import { getToolResultImageReference } from '../session/tool-result-image'
import type { Settings } from '../settings/settings'
import type { BackupResourceKind, BackupResourceScope, BackupWarning } from './manifest'
import { visitSessionMessages } from './session-messages'

/**
 * One use of a stored file, not the file itself: the same key may come up many times, with
 * different kinds and from different chats.
 */
export interface ResourceReference {
  storageKey: string
  kind: BackupResourceKind
  /** Absent for settings and copilots. */
  sessionId?: string | undefined
  mimeType?: string | undefined
  filename?: string | undefined
}

/**
 * Lets callers hand over whatever a field holds, missing keys included; `addReference` does the
 * sorting out.
 */
type PossibleReference = Omit<ResourceReference, 'storageKey'> & { storageKey?: string | null | undefined }

/** Pictures that were never stored have their address in the place of a key. */
const ADDRESS = /^(https?|blob|data):/i

export const isStorageKey = (key: unknown): key is string => typeof key === 'string' && key !== '' && !ADDRESS.test(key)

/**
 * Adds nothing when the reference or its key is missing, so callers need no checks of their own.
 * The key is set once more after the spread because only there does the compiler know that it is a
 * string.
 */
export function addReference(references: ResourceReference[], reference: PossibleReference | undefined): void {
  if (isStorageKey(reference?.storageKey)) references.push({ ...reference, storageKey: reference.storageKey })
}

/** By storage key, in the order in which the keys first come. */
export function addResourceReferences(
  groups: Map<string, ResourceReference[]>,
  references: readonly ResourceReference[],
): void {
  // Groups already in the map are extended in place, so it can be called once per chat with the
  // same map. A `Map` keeps the order of insertion, and within a group the earliest use stays
  // first.
  for (const reference of references) {
    const group = groups.get(reference.storageKey)
    if (group) group.push(reference)
    else groups.set(reference.storageKey, [reference])
  }
}

export function collectSessionResourceReferences(session: Session) {
  const references: ResourceReference[] = []
  const warnings: BackupWarning[] = []
  const { id: sessionId, assistantAvatarKey, backgroundImage } = session
  // The visitor goes through threads and branches as well; each message appends to the two arrays
  // made above.
  visitSessionMessages(session, message => collectMessageReferences(message, sessionId, references, warnings))
  addReference(references, { storageKey: assistantAvatarKey, kind: 'avatar', sessionId })
  addReference(references, { storageKey: keyOf(backgroundImage), kind: 'background', sessionId })
  return { references, warnings }
}

/**
 * Appends to the caller's arrays and returns nothing. The same key is added again for each use,
 * since grouping is left to `addResourceReferences`.
 */
export function collectMessageReferences(
  message: Message & { pictures?: (MessagePicture | null)[] | null },
  sessionId: string,
  references: ResourceReference[],
  warnings: BackupWarning[],
): void {
  const add = (reference: PossibleReference) => addReference(references, { ...reference, sessionId })
  for (const picture of message.pictures ?? []) add({ storageKey: picture?.storageKey, kind: 'image' })
  for (const file of message.files ?? []) {
    const { name: filename, fileType: mimeType } = file
    // One attachment may give two references: the text taken from it, which is plain text whatever
    // the file was, and the raw file with its own type.
    add({ storageKey: file.storageKey, kind: 'parsed-attachment', mimeType: 'text/plain', filename })
    add({ storageKey: file.rawStorageKey, kind: 'raw-attachment', mimeType, filename })
    if (isLeftOutside(file)) warnings.push(warnOfFileOutside(filename))
  }
  for (const { storageKey } of message.links ?? []) add({ storageKey, kind: 'parsed-link', mimeType: 'text/plain' })
  for (const part of message.contentParts) {
    if (part.type === 'image') add({ storageKey: part.storageKey, kind: 'image' })
    if (part.type !== 'tool-call') continue
    add({ storageKey: part.resultStorageKey, kind: 'tool-result', mimeType: 'text/plain' })
    // A tool call may hold both a long result stored apart and a picture named within its result.
    // Without a picture the key is undefined and `add` drops it.
    const image = getToolResultImageReference(part)
    add({ storageKey: image?.storageKey, kind: 'image', mimeType: image?.mediaType })
  }
}

/** Of pictures that a model has ordered in the chat. */
export function collectOrderedImageReferences(
  { generatedImages, referenceImages }: ImageGeneration,
  sessionId: string,
): ResourceReference[] {
  const references: ResourceReference[] = []
  for (const storageKey of [...generatedImages, ...referenceImages]) {
    addReference(references, { storageKey, kind: 'image', sessionId })
  }
  return references
}

/** What a copilot has in the way of pictures. */
export interface CopilotPictures {
  avatar?: ImageSource | undefined
  backgroundImage?: ImageSource | undefined
  screenshots?: ImageSource[] | undefined
}

type SettingsPictures = Partial<Pick<Settings, 'userAvatarKey' | 'defaultAssistantAvatarKey' | 'backgroundImageKey'>>

/**
 * No session id is set here, and by that `resolveResourceScope` tells these uses from those of
 * chats. Missing settings or copilots simply give no references.
 */
export function collectGlobalResourceReferences(
  settings: SettingsPictures | null | undefined,
  copilots: readonly CopilotPictures[] | null | undefined,
): ResourceReference[] {
  const references: ResourceReference[] = []
  const { userAvatarKey, defaultAssistantAvatarKey, backgroundImageKey } = settings ?? {}
  for (const storageKey of [userAvatarKey, defaultAssistantAvatarKey, backgroundImageKey]) {
    addReference(references, { storageKey, kind: 'background' })
  }
  for (const copilot of copilots ?? []) {
    for (const source of [copilot.avatar, copilot.backgroundImage, ...(copilot.screenshots ?? [])]) {
      addReference(references, { storageKey: keyOf(source), kind: 'copilot-image' })
    }
  }
  return references
}

/** Takes all who use one file. */
export function resolveResourceScope(references: readonly ResourceReference[]): BackupResourceScope {
  // A missing session id is a member of the set like any other. Uses by "a" and "a" give
  // "session", by settings alone "global", by "a" and settings "shared", and by "a" and "b" also
  // "shared".
  const sessionIds = new Set(references.map(reference => reference.sessionId))
  if (sessionIds.size === 1) return sessionIds.has(undefined) ? 'global' : 'session'
  return 'shared'
}

/**
 * Sources of another type have no storage key; the undefined they give is dropped by
 * `addReference`.
 */
const keyOf = (source: ImageSource | null | undefined) =>
  source?.type === 'storage-key' ? source.storageKey : undefined

/** The file stands somewhere on people's disk, and nothing of it is stored here. */
function isLeftOutside({ name, localPath, rawStorageKey, storageKey }: MessageFile): boolean {
  // A stored raw copy settles it. Stored text alone is enough only for names that `isTextFilePath`
  // accepts; for others the text does not replace the file, and a warning is due.
  return Boolean(localPath) && !rawStorageKey && !(storageKey && isTextFilePath(name))
}

/**
 * Names the file but not its local path, so the warning tells nothing of where it stands on the
 * disk.
 */
function warnOfFileOutside(filename: string): BackupWarning {
  return {
    code: 'external-resource-skipped',
    itemType: 'resource',
    itemId: filename,
    message: `External file was not included because it is not managed by Parlane: ${filename}`,
  }
}
