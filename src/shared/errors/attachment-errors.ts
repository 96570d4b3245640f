// Why an attached file can't be searched within its chat. Some failures come as codes, others as the words of a service.

export const SESSION_ATTACHMENT_RAG_REQUIRES_PARLANE_AI_ERROR = 'session_attachment_rag_requires_parlane_ai'
export const SESSION_ATTACHMENT_RAG_REQUIRES_KNOWLEDGE_BASE_ERROR = 'session_attachment_rag_requires_knowledge_base'
export const SESSION_ATTACHMENT_RAG_REQUIRES_TOOL_USE_MODEL_ERROR = 'session_attachment_rag_requires_tool_use_model'
export const SESSION_ATTACHMENT_RAG_PARSED_CONTENT_TOO_LARGE_ERROR = 'session_attachment_rag_parsed_content_too_large'

/** Of a file whose text is very long: it is sent all the same. */
export const SESSION_ATTACHMENT_RAG_LARGE_ATTACHMENT_WARNING = 'session_attachment_rag_large_attachment_warning'

const AUTH_ERROR_PATTERNS = ['parlane-ai not set', 'missing token for rerank provider: parlane-ai']

const INDEXING_ERROR_PATTERNS = [
  'ai_provider_error',
  'parlane_session_rag_vectors.db',
  'connectionfailed("unable to open connection to local database',
  'session attachment rag vector store not initialized',
]

export function isSessionAttachmentRagAuthError(error: string | undefined): boolean {
  return error === SESSION_ATTACHMENT_RAG_REQUIRES_PARLANE_AI_ERROR || mentions(error, AUTH_ERROR_PATTERNS)
}

export function isSessionAttachmentRagIndexingError(error: string | undefined): boolean {
  return mentions(error, INDEXING_ERROR_PATTERNS)
}

function mentions(error = '', patterns: readonly string[]): boolean {
  const words = error.toLowerCase()
  return patterns.some(pattern => words.includes(pattern))
}
