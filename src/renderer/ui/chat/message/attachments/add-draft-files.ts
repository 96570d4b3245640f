/*
 * Sorts incoming files into pictures and others and puts both into a draft, with notices for
 * whatever is left out. Other files are checked for size and type, then added with a function that
 * prepares and indexes them in the background. Pictures first reserve their places, then are
 * resized and stored one by one, and each place is filled with its storage key or given up. Errors
 * with a picture are caught here and turned into notices, so one bad picture does not stop the
 * next.
 */
import {
  KNOWLEDGE_BASE_MAX_FILE_SIZE,
  KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL,
} from '../../../../../shared/errors/knowledge-base-errors'
import {
  getUnsupportedFileType,
  isSupportedFile,
  type UnsupportedFileType,
} from '../../../../../shared/files/file-kinds'
import { getImageBase64AndResize } from '../../../../agent/image/resize-image'
import { tryFreeOrphanedBlobs } from '../../../../engine/attachments/clean-up-blobs'
import { startPreparedSessionAttachmentIndexing } from '../../../../engine/attachments/long-files'
import { prepareFileAttachment } from '../../../../engine/attachments/prepare-file-attachment'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { translate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { StorageFailure, StorageFullError } from '../../../../platform/databases/storage-errors'
import { platform } from '../../../../platform/desktop/platform'
import { getLogger } from '../../../../platform/logging/logger'
import { storage } from '../../../../platform/storage'
import { getFileUniqKey, StorageKeyGenerator } from '../../../../platform/storage/storage-keys'
import type { Draft } from '../../../../platform/ui-state/drafts'
import { toastActions } from '../../../../platform/ui-state/toasts'

const MAX_IMAGES = 8
const MAX_FILES = 20

/**
 * Typed as a Record over all unsupported types, so a new type does not compile until it has its
 * notice.
 */
const REFUSALS: Record<UnsupportedFileType, PlainTextKey> = {
  iwork: 'iWork files (Pages, Keynote) are not supported. Please export to PDF or Office format.',
  audio: 'Audio files are not supported',
  video: 'Video files are not supported',
  binary: 'Binary/executable files are not supported',
  archive: 'Archive files are not supported. Please extract and upload individual files.',
  image: 'Advanced image formats are not supported. Please convert to JPG or PNG.',
}

const log = getLogger('attachments')

export interface FileIntake {
  /** An agent opens files of every type with its own tools. */
  agentMode?: boolean
}

/** Takes in what was picked, pasted or dropped. Whatever can't be attached is told, and the rest goes on. */
export async function addDraftFiles(draft: Draft, files: readonly File[], intake: FileIntake = {}): Promise<void> {
  // Pictures are told by their MIME type, all others by not being among them, so each file goes
  // exactly one way.
  const pictures = files.filter(file => file.type.startsWith('image/'))
  const others = files.filter(file => !pictures.includes(file))
  await Promise.all([addFiles(draft, others, intake), addPictures(draft, pictures)])
}

async function addFiles(draft: Draft, files: readonly File[], { agentMode }: FileIntake): Promise<void> {
  // The size limit holds for agents as well. Only the check of the type is dropped for them.
  const isWelcome = ({ name, size }: File) =>
    size <= KNOWLEDGE_BASE_MAX_FILE_SIZE && (agentMode || isSupportedFile(name))
  const welcome = files.filter(isWelcome)
  // A set of the finished texts: two audio files give one notice, while two unknown types give
  // two, as their names are part of the text.
  const refusals = new Set(files.filter(file => !welcome.includes(file)).map(explainRefusal))
  for (const notice of refusals) toastActions.add(notice)
  if (welcome.length === 0) return

  // Handed to the draft with each file. The signal goes to both steps, so that an abort reaches
  // the preparation as well as the indexing.
  const prepare = async (file: File, signal: AbortSignal) => {
    const prepared = await prepareFileAttachment(file, { signal, agentMode })
    return startPreparedSessionAttachmentIndexing(prepared, { sessionId: draft.chatId, signal })
  }
  await draft.receiveFiles(async () => {
    // Their keys hold their paths. One that can't be looked up is like one that was made in the page.
    await Promise.allSettled(welcome.map(file => platform.getLocalFilePath(file)))
    // Looks at the draft anew for each file, so one that comes twice in the same batch is found
    // the second time.
    const isAttached = (file: File) => draft.files.some(({ key }) => key === getFileUniqKey(file))
    let isFull = false
    for (const file of welcome) {
      // Room is counted just before each file is added, with no await in between, so no other call
      // can slip in. A file already attached needs no room and passes even at twenty.
      if (draft.files.length < MAX_FILES || isAttached(file)) draft.addFile(file, prepare)
      else isFull = true
    }
    if (isFull) {
      toastActions.add(
        translate('You can attach up to {{limit}} files. The extra files were skipped.', { limit: MAX_FILES }),
      )
    }
  })
}

/**
 * Size goes first: a video that is too large is refused for its size, not its type.
 */
function explainRefusal({ name, size }: File): string {
  if (size > KNOWLEDGE_BASE_MAX_FILE_SIZE) {
    return translate('Chat attachments must be {{limit}} or smaller.', { limit: KNOWLEDGE_BASE_MAX_FILE_SIZE_LABEL })
  }
  const type = getUnsupportedFileType(name)
  return type ? translate(REFUSALS[type]) : translate('Unsupported file type: {{fileName}}', { fileName: name })
}

async function addPictures(draft: Draft, pictures: readonly File[]): Promise<void> {
  // With 6 pictures there and 5 more coming, the room is 2: one notice, and the first two are
  // taken.
  const room = MAX_IMAGES - draft.pictures.length
  if (pictures.length > room) {
    toastActions.add(
      translate('You can attach up to {{limit}} images. The extra images were skipped.', { limit: MAX_IMAGES }),
    )
  }
  const unreadable: File[] = []
  const failures = new Set<string>()
  // Places are reserved for all of them before the first is read, so their order is that of the
  // selection. The room is kept from going below zero, since a negative end would make slice count
  // from the back and let pictures through.
  const places = pictures.slice(0, Math.max(0, room)).map(file => ({ file, id: draft.reservePicture() }))
  // One after the other, so that a handful of photos does not hold up the page.
  for (const { file, id } of places) {
    try {
      draft.fillPicture(id, await storePicture(file))
    } catch (error) {
      log.error(`The picture "${file.name}" can't be attached:`, error)
      // Gives the reserved place up again, or it would stay without a picture.
      draft.removePicture(id)
      // A storage failure says nothing about the file, so its own message is shown, once for each
      // text. All others are named together as unsupported.
      if (error instanceof StorageFailure) failures.add(error.message)
      else unreadable.push(file)
    }
  }
  for (const failure of failures) toastActions.add(translate.any(failure))
  if (unreadable.length > 0) refuseFiles(unreadable)
}

async function storePicture(file: File): Promise<string> {
  const storageKey = StorageKeyGenerator.picture('input-box')
  const picture = await getImageBase64AndResize(file)
  // When storage is full, blobs that nothing uses are freed and the write is tried once more. A
  // second failure, like any other error, goes to the caller, which removes the place.
  await storage.setBlob(storageKey, picture).catch(async error => {
    if (!(error instanceof StorageFullError)) throw error
    await tryFreeOrphanedBlobs()
    await storage.setBlob(storageKey, picture)
  })
  rendererApplication.queryClient.setQueryData(['blob', storageKey], picture) // Shown without being read again.
  return storageKey
}

/** In one notice. */
export function refuseFiles(files: readonly File[]): void {
  const fileName = files.map(({ name }) => name).join(', ')
  toastActions.add(translate('Unsupported file type: {{fileName}}', { fileName }))
}
