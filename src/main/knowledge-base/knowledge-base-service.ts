import { z } from 'zod'
import {
  ChunkReferenceSchema,
  CreateKnowledgeBaseSchema,
  KnowledgeBaseUploadSchema,
  MineruParseSchema,
  type Outcome,
  UpdateKnowledgeBaseSchema,
} from '../../shared/knowledge-base/requests'
import { checked } from '../startup/door'
import { migrateLegacyKnowledgeBaseDatabase } from '../startup/legacy-knowledge-base'
import type { Service, ServiceParts } from '../startup/services'
import { initializeDatabase } from './database'
import { KnowledgeBaseStore } from './knowledge-base-store'
import { reportFailure } from './report-failure'

const id = z.number()

export function createKnowledgeBaseService({ store, databases, userData }: ServiceParts): Service {
  const bases = new KnowledgeBaseStore(initializeDatabase(databases, userData), () => store.secrets)

  return {
    name: 'Knowledge base',
    start: () => migrateLegacyKnowledgeBaseDatabase(userData),
    answers: {
      'kb:list': () => bases.list(),
      'kb:create': checked(CreateKnowledgeBaseSchema, (_, request) => bases.create(request)),
      'kb:update': checked(UpdateKnowledgeBaseSchema, (_, request) => bases.update(request)),
      'kb:delete': checked(id, (_, knowledgeBaseId) =>
        tellOutcome('kb_delete', { knowledgeBaseId }, () => bases.delete(knowledgeBaseId)),
      ),
      'kb:search': checked(id, z.string(), notYet),
      'kb:file:list': checked(id, (_, knowledgeBaseId) => bases.listFiles(knowledgeBaseId)),
      'kb:file:count': checked(id, (_, knowledgeBaseId) => bases.countFiles(knowledgeBaseId)),
      'kb:file:list-paginated': checked(id, z.number(), z.number(), (_, knowledgeBaseId, offset, limit) =>
        bases.listFilesPaginated(knowledgeBaseId, offset, limit),
      ),
      'kb:file:get-metas': checked(id, z.array(id), (_, knowledgeBaseId, fileIds) =>
        bases.getFileMetas(knowledgeBaseId, fileIds),
      ),
      'kb:file:read-chunks': checked(id, z.array(ChunkReferenceSchema), notYet),
      'kb:file:upload': checked(id, KnowledgeBaseUploadSchema, (_, knowledgeBaseId, file) =>
        bases.addFile(knowledgeBaseId, file),
      ),
      'kb:file:retry': checked(id, z.boolean(), async (_, fileId, useRemoteParsing) => {
        await bases.retryFile(fileId, useRemoteParsing)
        return { success: true }
      }),
      'kb:file:pause': checked(id, async (_, fileId) => {
        await bases.pauseFile(fileId)
        return { success: true }
      }),
      'kb:file:resume': checked(id, async (_, fileId) => {
        await bases.resumeFile(fileId)
        return { success: true }
      }),
      'kb:file:delete': checked(id, (_, fileId) =>
        tellOutcome('file_delete', { fileId }, () => bases.deleteFile(fileId)),
      ),
      'parser:test-mineru': checked(z.string(), notYet),
      'parser:parse-file-with-mineru': checked(MineruParseSchema, notYet),
      'parser:cancel-mineru-parse': checked(z.string(), notYet),
    },
  }
}

/** Stands in for search and parsers, which are being written. */
const notYet = (): never => {
  throw new Error('Not available yet')
}

/** For channels that tell a failure in place of failing. */
async function tellOutcome(operation: string, extras: object, work: () => Promise<void>): Promise<Outcome> {
  try {
    await work()
    return { success: true }
  } catch (error) {
    reportFailure('knowledge-base-ipc', operation, error, extras)
    return { success: false, error: error instanceof Error ? error.message : String(error) }
  }
}
