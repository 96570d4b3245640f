import type {
  CreateKnowledgeBaseRequest,
  KnowledgeBase,
  KnowledgeBaseChunk,
  KnowledgeBaseChunkReference,
  KnowledgeBaseFile,
  KnowledgeBaseFileMeta,
  KnowledgeBaseSearchResult,
  KnowledgeBaseUpload,
  MineruParseRequest,
  MineruParseResult,
  Outcome,
  UpdateKnowledgeBaseRequest,
} from '../knowledge-base/requests'
import { channel } from './channel'

/** Collections of files that every chat can search, and the service that reads difficult documents. */
export const knowledgeBaseChannels = {
  'kb:list': channel<() => KnowledgeBase[]>(),
  /** Where a database was put that was damaged, and took all bases along; null when that never happened. */
  'kb:find-damaged': channel<() => string | null>(),
  'kb:create': channel<(request: CreateKnowledgeBaseRequest) => { id: number; name: string }>(),
  /** Gives the number of bases that were changed. */
  'kb:update': channel<(request: UpdateKnowledgeBaseRequest) => number>(),
  /** Takes its files and all that was made of them along; the people's own files stay. */
  'kb:delete': channel<(knowledgeBaseId: number) => Outcome>(),
  /** Semantic search; the best come first. */
  'kb:search': channel<(knowledgeBaseId: number, query: string) => KnowledgeBaseSearchResult[]>(),

  'kb:file:count': channel<(knowledgeBaseId: number) => number>(),
  /** The newest first, at most 100. */
  'kb:file:list-paginated': channel<(knowledgeBaseId: number, offset: number, limit: number) => KnowledgeBaseFile[]>(),
  /** At most 100 at once. */
  'kb:file:get-metas': channel<(knowledgeBaseId: number, fileIds: number[]) => KnowledgeBaseFileMeta[]>(),
  /** At most 200 at once. Those that don't exist are left out. */
  'kb:file:read-chunks':
    channel<(knowledgeBaseId: number, chunks: KnowledgeBaseChunkReference[]) => KnowledgeBaseChunk[]>(),
  /** Notes the file, which is read in the background. */
  'kb:file:upload': channel<(knowledgeBaseId: number, file: KnowledgeBaseUpload) => { id: number }>(),
  /** Reads a failed file anew, with the hosted parser when asked. */
  'kb:file:retry': channel<(fileId: number, useRemoteParsing: boolean) => Outcome>(),
  'kb:file:pause': channel<(fileId: number) => Outcome>(),
  'kb:file:resume': channel<(fileId: number) => Outcome>(),
  'kb:file:delete': channel<(fileId: number) => Outcome>(),

  'parser:test-mineru': channel<(apiToken: string) => Outcome>(),
  'parser:parse-file-with-mineru': channel<(request: MineruParseRequest) => MineruParseResult>(),
  /** Ends the parse of the file at that path. Without one it does nothing. */
  'parser:cancel-mineru-parse': channel<(filePath: string) => Outcome>(),
}
