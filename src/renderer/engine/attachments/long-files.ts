// A long file is searched in place of being written out. The main process has a record of it and makes its index; here the
// files of drafts and messages are kept in step with their records.
import { pick } from 'es-toolkit'
import { isSessionAttachmentRagSupportedFilePath } from '../../../shared/files/file-kinds'
import type { LongFile, LongFileOwner } from '../../../shared/long-files/requests'
import { type FileState, INDEX_STATE } from '../../../shared/session/long-file-state'
import type { Message, MessageFile } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { changeItems } from '../../core/change-items'
import { planAttachmentOwnershipTransfers } from '../../core/session/long-file-owners'
import { getReachableSessionMessages } from '../../core/session/reachable-messages'
import { applyMessageUpdate } from '../../core/session/update-message'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { getLogger } from '../../platform/logging/logger'
import type { PreprocessedFile } from '../../platform/ui-state/draft-files'

const log = getLogger('session-attachment-rag-indexing')
const controller = () => platform.getSessionAttachmentRagController()

type Owner = Omit<LongFileOwner, 'attachmentId'>
type NamedFile = Partial<MessageFile> & Pick<MessageFile, 'name'>

function isLongFile({ name, ragMode, storageKey, sessionAttachmentAvailability }: NamedFile): boolean {
  const isMeant = ragMode === 'session-retrieval' && sessionAttachmentAvailability !== 'blocked'
  return isMeant && Boolean(storageKey) && isSessionAttachmentRagSupportedFilePath(name)
}

/** The records that belong to the files. In their own order, so that a model reads them in the same one each time. */
export function getSessionAttachmentRagIds(messages: readonly Message[]): number[] {
  const files = messages.flatMap(({ files = [] }) => files).filter(isLongFile)
  const ids = new Set(files.flatMap(({ sessionAttachmentId }) => sessionAttachmentId ?? []))
  return [...ids].sort((one, other) => one - other)
}

/** Has a file of a draft indexed while people still write. Nothing stays of one that they take out meanwhile. */
export async function startPreparedSessionAttachmentIndexing(
  preparedFile: PreprocessedFile,
  { sessionId, signal }: { sessionId: string; signal: AbortSignal },
): Promise<PreprocessedFile> {
  const { name, type: fileType } = preparedFile.file
  const file = { ...preparedFile, id: preparedFile.storageKey, name, fileType }
  if (preparedFile.error || !isLongFile(file)) return preparedFile
  try {
    // It belongs to no message yet, so that none takes it along when it goes. The one that it is sent with takes it over.
    const record = await createRecord(file, { sessionId, messageId: crypto.randomUUID() })
    if (signal.aborted) await controller().deleteAttachment(record.id)
    return { ...preparedFile, ...describeRecord(record) }
  } catch (error) {
    log.error(`"${name}" can't be indexed:`, error)
    return { ...preparedFile, error: error instanceof Error ? error.message : String(error) }
  }
}

/** From now on the files belong to this message. A failure only costs the search, and the next reply tries it again. */
export async function attachLargeFileRagMetadata(sessionId: string, message: Message): Promise<Message> {
  const ids = getSessionAttachmentRagIds([message])
  const owner = { sessionId, messageId: message.id }
  try {
    await Promise.all(ids.map(attachmentId => controller().rebindAttachment({ attachmentId, ...owner })))
  } catch (error) {
    log.error('The long files of a message still belong to its draft:', error)
  }
  const [attached = message] = await refreshSessionAttachmentStatuses(sessionId, [message])
  return attached
}

/**
 * The messages with what their long files have come to, which is stored as well. Those that have no record get one: they
 * were copied, or the record has gone with a damaged database. Where nobody can tell, the messages stay as they are.
 */
export async function refreshSessionAttachmentStatuses(sessionId: string, messages: Message[]): Promise<Message[]> {
  if (!messages.some(({ files }) => files?.some(isLongFile))) return messages
  try {
    const records = await readRecords(sessionId, messages)
    const refreshed = changeItems(messages, message =>
      changeStates(message, file => {
        const record = records.get(file)
        return record && describeRecord(record)
      }),
    )
    const changed = refreshed.filter((message, index) => message !== messages[index])
    if (changed.length > 0) {
      showLatestStates()
      storeStates(sessionId, changed)
        .catch(logFailure('What long files have come to is not stored:'))
        .finally(() => beingMade.delete(sessionId))
    }
    return refreshed
  } catch (error) {
    log.error('Nobody knows how far the long files of a chat are:', error)
    beingMade.delete(sessionId)
    return messages
  }
}

/** Cards no longer ask how far the index is once a file is settled. But it can still be lost. */
export function showLatestStates(): void {
  void rendererApplication.queryClient.invalidateQueries({ queryKey: ['session-attachment-rag-attachments'] })
}

/**
 * Runs something that may take messages out of a chat. Long files that remaining messages name too then belong to those;
 * of the others no index stays.
 */
export async function releaseFilesAfter<Result>(sessionId: string, remove: () => Promise<Result>): Promise<Result> {
  const readMessages = async () => {
    const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
    return session ? getReachableSessionMessages(session) : []
  }
  const before = (await readMessages()).filter(({ files }) => files?.some(isLongFile))
  const result = await remove()
  if (before.length > 0) {
    const remaining = await readMessages()
    const ids = new Set(remaining.map(({ id }) => id))
    const removed = before.filter(({ id }) => !ids.has(id))
    releaseFiles(sessionId, removed, remaining).catch(logFailure('The index of a long file stays for now:'))
  }
  return result
}

async function releaseFiles(sessionId: string, removed: readonly Message[], remaining: readonly Message[]) {
  const transfers = planAttachmentOwnershipTransfers(removed, remaining)
  await Promise.all(transfers.map(transfer => controller().rebindAttachment({ sessionId, ...transfer })))
  await Promise.all(removed.map(({ id }) => controller().deleteMessageAttachments(id)))
}

/** By chat and file, until the messages name them. A reply may ask for them while a copied chat still gets them. */
const beingMade = new Map<string, Map<string, Promise<LongFile>>>()

/** Of each file that is searched. New ones share a record where several messages hold the same text. */
async function readRecords(sessionId: string, messages: readonly Message[]) {
  const ids = getSessionAttachmentRagIds(messages)
  const known = new Map(
    (ids.length > 0 ? await controller().getAttachments(ids) : []).map(record => [record.id, record]),
  )
  const made = beingMade.get(sessionId) ?? new Map<string, Promise<LongFile>>()
  const records = new Map<MessageFile, LongFile>()
  for (const { id: messageId, files = [] } of messages) {
    for (const file of files.filter(isLongFile)) {
      const own = file.sessionAttachmentId === undefined ? undefined : known.get(file.sessionAttachmentId)
      if (own) records.set(file, own)
      else {
        const making = made.get(file.id) ?? createRecord(file, { sessionId, messageId })
        beingMade.set(sessionId, made.set(file.id, making))
        records.set(file, await making)
      }
    }
  }
  return records
}

/** In one write, and nothing else of the files: others may be counting them. */
async function storeStates(sessionId: string, refreshed: readonly Message[]): Promise<void> {
  const store = (session: Session, { id, files = [] }: Message) =>
    applyMessageUpdate(session, sessionId, id, latest =>
      changeStates(latest, file => {
        const state = files.find(({ id }) => id === file.id)
        return state && pick(state, INDEX_STATE)
      }),
    )
  const update = (session: Session) => refreshed.reduce(store, session)
  await rendererApplication.sessions.updateSessionWithMessages(sessionId, update, {
    preserveCachedGeneratingMessages: true,
  })
}

function createRecord(file: MessageFile, owner: Owner): Promise<LongFile> {
  const { name, fileType, storageKey = '', byteLength = 0, tokenCountMap, parserType } = file
  return controller().create({
    ...owner,
    attachmentStorageKey: storageKey,
    filename: name,
    mimeType: fileType,
    fileSize: byteLength,
    tokenEstimate: tokenCountMap?.default ?? 0,
    parserType,
  })
}

/** What a file keeps of its record. */
export function describeRecord(record: LongFile): FileState {
  return {
    sessionAttachmentId: record.id,
    sessionAttachmentAvailability: record.availability,
    sessionAttachmentIndexStatus: record.indexStatus,
    sessionAttachmentStatus: record.status,
    sessionAttachmentChunkCount: record.chunkCount,
    sessionAttachmentTotalChunks: record.totalChunks,
    sessionAttachmentEmbeddedChunks: record.embeddedChunks,
    sessionAttachmentIndexingStage: record.indexingStage,
  }
}

/** The same objects as long as nothing changes. */
function changeStates(message: Message, findState: (file: MessageFile) => FileState | undefined): Message {
  const files =
    message.files &&
    changeItems(message.files, file => {
      const state = findState(file)
      return !state || INDEX_STATE.every(name => state[name] === file[name]) ? file : { ...file, ...state }
    })
  return files === message.files ? message : { ...message, files }
}

const logFailure = (what: string) => (error: unknown) => log.error(what, error)
