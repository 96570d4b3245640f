// The soul as a file of its own, so that a model reads and edits it with the tools that it has for files.
import { getErrorMessage } from '../../../shared/errors/error-status'
import { editText } from '../../../shared/files/edit-text'
import type { TextEdit } from '../../../shared/files/tool-requests'
import { SOUL_MAX_CHARS, SOUL_VIRTUAL_PATH } from '../../../shared/settings/session-settings'
import { isLongerThanPrompt, readSoul, updateSoul, writeSoul } from './soul'

const note = 'The change takes effect in future agent sessions; this session keeps its frozen Soul snapshot.'

/** For the model, which would else take a text for stored that no chat reads to its end. */
const warn = (content: string) =>
  isLongerThanPrompt(content) && {
    warning: `The Soul is too long: sessions read only its first ${SOUL_MAX_CHARS} characters. Shorten it.`,
  }

export const isSoulVirtualPath = (path: string) => path.trim().toLowerCase() === SOUL_VIRTUAL_PATH.toLowerCase()

export async function readSoulVirtualFile() {
  const { content, isUnread } = await readSoul()
  return { file_path: SOUL_VIRTUAL_PATH, content, ...(isUnread && { isUnread }) }
}

export async function writeSoulVirtualFile(content: string, isUnread: boolean) {
  await writeSoul(content, isUnread)
  return { success: true, file_path: SOUL_VIRTUAL_PATH, note, ...warn(content) }
}

/** Makes all edits or none. Whoever has read them has not read the rest. */
export async function editSoulVirtualFile(edits: readonly TextEdit[], areUnread: boolean) {
  const isUnread = areUnread || (await readSoul()).isUnread
  const outcome = await updateSoul(content => {
    try {
      return editText(content, edits)
    } catch (error) {
      return { error: getErrorMessage(error) }
    }
  }, isUnread)
  if ('error' in outcome) return outcome
  return {
    success: true,
    file_path: SOUL_VIRTUAL_PATH,
    edits: edits.length,
    note,
    ...warn(outcome.record.content),
  }
}
