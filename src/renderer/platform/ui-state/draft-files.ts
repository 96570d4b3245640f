// The files of a draft and how far their preparation has come. Each operation gives a new list, or the same one when it
// changes nothing.
import type { MessageFile } from '../../../shared/session/message'
import { getKnownFilePath } from '../storage/file-paths'

export interface DraftAttachments {
  pictures: readonly DraftPicture[]
  files: readonly DraftFile[]
}

export interface DraftPicture {
  id: string
  /** Missing while the picture is being scaled and stored. */
  storageKey?: string
}

export interface DraftFile {
  /** Its text is stored under this key. */
  key: string
  file: File
  status: PreprocessingStatus
  /** Missing while it is being prepared. */
  prepared?: PreprocessedFile
}

export type PreprocessingStatus = 'processing' | 'completed' | 'error'

export interface PreprocessedFile extends Partial<Omit<MessageFile, 'id' | 'name' | 'fileType' | 'url'>> {
  file: File
  /** The parsed text, which is stored under `storageKey`; both are empty after a failure. It stays there after a restart. */
  content?: string
  storageKey: string
  /** An error code. */
  error?: string
}

/**
 * Takes the place of the same file, which is then prepared anew, and of one that could not be read: people have mended it
 * and attach it again.
 */
export function markFileProcessing(files: readonly DraftFile[], waiting: DraftFile): readonly DraftFile[] {
  const place = getPlace(waiting)
  const isSame = (file: DraftFile) => file.key === waiting.key || (file.status === 'error' && getPlace(file) === place)
  const index = files.findIndex(isSame)
  if (index < 0) return [...files, waiting]
  return files.flatMap((file, at) => (at === index ? waiting : isSame(file) ? [] : file))
}

/** What comes for a file that is not waited for any more changes nothing, also when it was attached again since. */
export function completeFilePreprocessing(
  files: readonly DraftFile[],
  waiting: DraftFile,
  prepared: PreprocessedFile,
): readonly DraftFile[] {
  if (!files.includes(waiting)) return files
  const status = prepared.error ? 'error' : 'completed'
  return files.map(file => (file === waiting ? { ...file, status, prepared } : file))
}

export function clearFilePreprocessing(files: readonly DraftFile[], key: string): readonly DraftFile[] {
  return files.filter(file => file.key !== key)
}

const getPlace = ({ file }: DraftFile) => getKnownFilePath(file) || file.name
