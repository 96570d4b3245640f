// Long files are indexed while people still write, so their indexes have to follow the draft. A failure only leaves one
// behind, until maintenance finds it.
import { platform } from '../desktop/platform'
import { getLogger } from '../logging/logger'
import type { DraftFile } from './draft-files'

const log = getLogger('drafts')

export function deleteIndexes(files: readonly DraftFile[]): void {
  for (const id of listIndexes(files)) {
    platform.getSessionAttachmentRagController().deleteAttachment(id).catch(logFailure)
  }
}

/** They go with the chat when that is deleted. Until they are sent they belong to none of its messages. */
export function moveIndexes(files: readonly DraftFile[], sessionId: string): void {
  for (const attachmentId of listIndexes(files)) {
    const owner = { attachmentId, sessionId, messageId: crypto.randomUUID() }
    platform.getSessionAttachmentRagController().rebindAttachment(owner).catch(logFailure)
  }
}

const listIndexes = (files: readonly DraftFile[]) =>
  files.flatMap(({ prepared }) => prepared?.sessionAttachmentId ?? [])
const logFailure = (error: unknown) => log.warn('The index of a long file does not follow its draft:', error)
