// When the hosted service can help with a file that could not be read.
import { KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR } from '../../../../../shared/errors/knowledge-base-errors'
import type { KnowledgeBaseFile } from '../../../../../shared/knowledge-base/requests'

/** It had the file, but nobody was signed in. */
export const needsSignIn = ({ error }: KnowledgeBaseFile) => error === 'parser_sign_in_required'

export const hasTooMuchText = ({ error }: KnowledgeBaseFile) => error === KNOWLEDGE_BASE_PARSED_CONTENT_TOO_LARGE_ERROR

/** Its text is known. What has failed since is the model that makes it searchable, where no parser helps. */
export const wasRead = ({ total_chunks }: KnowledgeBaseFile) => total_chunks > 0

/** Not twice, since it would read the same. */
export function canRetryKnowledgeBaseFileWithServer(file: KnowledgeBaseFile): boolean {
  return !hasTooMuchText(file) && (!file.parsed_remotely || needsSignIn(file))
}

/** It failed on this machine, where people may not know that there is another way. */
export const mayNeedServer = (file: KnowledgeBaseFile) =>
  file.status === 'failed' && !hasTooMuchText(file) && !['mineru', 'parlane-ai'].includes(file.parser_type)
