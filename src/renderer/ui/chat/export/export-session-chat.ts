/*
 * Turns a stored chat into a file: loads the session, gathers the wanted threads, writes them in
 * the chosen format and hands the result to the platform's exporter. The writers give lists of
 * pieces, which the blob joins in order. The format also decides the ending and the media type.
 */
import type { Session } from '../../../../shared/session/session'
import { buildSessionExportThreads, type ExportThread } from '../../../core/export/export-threads'
import { formatChatAsMarkdown, formatChatAsTxt } from '../../../core/export/text-documents'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'

/**
 * These lists give the dialog its options and the types below their values. A new format also
 * needs an entry in `FILES` and a branch in `write`, which treats whatever is left as HTML.
 */
export const EXPORT_SCOPES = ['all_threads', 'current_thread'] as const
export const EXPORT_FORMATS = ['Markdown', 'TXT', 'HTML'] as const

export interface ExportChoice {
  scope: (typeof EXPORT_SCOPES)[number]
  format: (typeof EXPORT_FORMATS)[number]
  allBranches?: boolean
}

const FILES = {
  Markdown: { ending: 'md', type: 'text/markdown' },
  TXT: { ending: 'txt', type: 'text/plain' },
  HTML: { ending: 'html', type: 'text/html' },
}

/** Offers the chat as a document to be read outside the program. */
export async function exportSessionChat(sessionId: string, choice: ExportChoice): Promise<void> {
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  // A session that isn't found ends the export quietly, with neither a file nor an error.
  if (!session) return
  const { scope, format, allBranches = false } = choice
  // HTML never asks for the branches here, as its interactive page collects them from the forks
  // itself. Markdown with `allBranches` passes true, HTML with the same choice false.
  const threads = buildSessionExportThreads(session, scope === 'all_threads', allBranches && format !== 'HTML')
  const { ending, type } = FILES[format]
  const pieces = await write(session, threads, choice)
  platform.exporter.exportBlob(`${session.name}.${ending}`, new Blob(pieces, { type }))
}

async function write(
  session: Session,
  threads: ExportThread[],
  { format, allBranches }: ExportChoice,
): Promise<string[]> {
  if (format === 'Markdown') return formatChatAsMarkdown(session.name, threads)
  if (format === 'TXT') return formatChatAsTxt(session.name, threads)
  // Loaded on demand, so that the text formats do without the page renderer.
  const { formatChatAsHtml, formatChatAsInteractiveHtml } = await import('./html-chat')
  return allBranches
    ? formatChatAsInteractiveHtml(session.name, threads, session.messageForksHash, session.id)
    : formatChatAsHtml(session.name, threads, session.id)
}
