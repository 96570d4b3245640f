import type { Bridge } from '../../../bridge/bridge'
import { describeMissingKnowledgeBase } from '../../../shared/errors/knowledge-base-errors'
import type {
  CreateKnowledgeBaseRequest,
  KnowledgeBaseChunkReference,
  KnowledgeBaseUpload,
  UpdateKnowledgeBaseRequest,
} from '../../../shared/knowledge-base/requests'

export type KnowledgeBaseController = ReturnType<typeof createController>

/** Knowledge bases, whose files the main process reads and searches. */
export function knowledgeBasePlatform(ipc: Bridge) {
  const controller = createController(ipc)
  return { getKnowledgeBaseController: () => controller }
}

const createController = (ipc: Bridge) => ({
  list: () => ipc.invoke('kb:list'),
  findDamaged: () => ipc.invoke('kb:find-damaged'),
  async create(request: CreateKnowledgeBaseRequest): Promise<void> {
    await ipc.invoke('kb:create', request)
  },
  async update(request: UpdateKnowledgeBaseRequest): Promise<void> {
    await ipc.invoke('kb:update', request)
  },
  /** One that is gone already is no failure. */
  async delete(knowledgeBaseId: number): Promise<void> {
    const { success, error } = await ipc.invoke('kb:delete', knowledgeBaseId)
    if (!success && error !== describeMissingKnowledgeBase(knowledgeBaseId)) throw new Error(error)
  },
  countFiles: (knowledgeBaseId: number) => ipc.invoke('kb:file:count', knowledgeBaseId),
  listFilesPaginated: (knowledgeBaseId: number, offset = 0, limit = 20) =>
    ipc.invoke('kb:file:list-paginated', knowledgeBaseId, offset, limit),
  uploadFile: (knowledgeBaseId: number, file: KnowledgeBaseUpload) =>
    ipc.invoke('kb:file:upload', knowledgeBaseId, file),
  deleteFile: (fileId: number) => ipc.invoke('kb:file:delete', fileId),
  retryFile: (fileId: number, useRemoteParsing = false) => ipc.invoke('kb:file:retry', fileId, useRemoteParsing),
  pauseFile: (fileId: number) => ipc.invoke('kb:file:pause', fileId),
  resumeFile: (fileId: number) => ipc.invoke('kb:file:resume', fileId),
  search: (knowledgeBaseId: number, query: string) => ipc.invoke('kb:search', knowledgeBaseId, query),
  getFilesMeta: (knowledgeBaseId: number, fileIds: readonly number[]) =>
    ipc.invoke('kb:file:get-metas', knowledgeBaseId, [...fileIds]),
  readFileChunks: (knowledgeBaseId: number, chunks: readonly KnowledgeBaseChunkReference[]) =>
    ipc.invoke('kb:file:read-chunks', knowledgeBaseId, [...chunks]),
  testMineruConnection: (apiToken: string) => ipc.invoke('parser:test-mineru', apiToken),
})
