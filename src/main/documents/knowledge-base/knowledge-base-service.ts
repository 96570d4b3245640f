/*
 * Joins the parts behind the knowledge bases and answers the page's requests about them. Requests
 * with arguments are checked against schemas first, then go to the records, the chunks, the search
 * or the MinerU parses. Those that leave a file waiting write to the database before they wake the
 * worker, because the worker finds its work there. Pausing and deleting also make it let go of a
 * file in hand. At the start an older database is taken over before the worker begins, and
 * stopping cancels a start that is still delayed.
 */
import { z } from 'zod'
import {
  ChunkReferenceSchema,
  CreateKnowledgeBaseSchema,
  KnowledgeBaseUploadSchema,
  MineruParseSchema,
  type Outcome,
  UpdateKnowledgeBaseSchema,
} from '../../../shared/knowledge-base/requests'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { getSettings } from '../../store/settings'
import { runInThread } from '../../threads/run-in-thread'
import { ParserThreads } from '../files/parsing/parser-threads'
import { ParlaneParser } from '../files/parsing/remote-file-parser'
import { ProgramSecrets } from '../files/program-secrets'
import { createMainAfetch } from '../models/main-model-dependencies'
import { ChunkStore } from './chunk-store'
import { initializeDatabase } from './database'
import { FileWorker } from './file-worker'
import { getEmbeddingProvider, getVisionProvider } from './knowledge-base-models'
import { assertKnowledgeBaseId, KnowledgeBaseStore } from './knowledge-base-store'
import { migrateLegacyKnowledgeBaseDatabase } from './legacy-database'
import { MineruParses } from './parsers/mineru-parses'
import { reportFailure } from './report-failure'
import { searchKnowledgeBase } from './search'

/**
 * Counted before the blanks around the query are trimmed.
 */
const LONGEST_QUERY = 1000
/** Is cut up in less time than a thread takes to start. */
const SHORT_TEXT = 100_000
/** After a start the window comes first. */
const DELAY_AFTER_START = 3000

/**
 * Checks only the type: 1.5 or -1 gets through here and is refused by the id checks of the store.
 */
const id = z.number()

/** The built threads, whose places only differ for tests. */
const threads = {
  parser: new URL('./parser-thread.js', import.meta.url),
  chunks: new URL('./chunk-thread.js', import.meta.url),
}

export function createKnowledgeBaseService({ store, databases, userData }: ServiceParts, programs = threads): Service {
  // A function, so that the secrets are read from the store when they are needed and not while the
  // service is being built.
  const getSecrets = () => store.secrets
  const file = initializeDatabase(databases, userData, getSecrets)
  const bases = new KnowledgeBaseStore(file, getSecrets)
  const chunks = new ChunkStore(file, bases)
  const documents = new ParserThreads(programs.parser)
  const secrets = new ProgramSecrets(userData)
  const getBase = (knowledgeBaseId: number) => bases.get(knowledgeBaseId)
  const worker = new FileWorker({
    bases,
    chunks,
    // The base is looked up at each call, so a model changed by kb:update holds for later files,
    // and a base that is gone makes the call fail.
    getEmbeddingModel: async knowledgeBaseId => getEmbeddingProvider(await getBase(knowledgeBaseId)),
    parsers: {
      checkFile: path => secrets.resolve(path),
      readDocument: (path, signal) => documents.parse(path, signal),
      getVisionModel: async knowledgeBaseId => getVisionProvider(await getBase(knowledgeBaseId)),
      hostedParser: new ParlaneParser(createMainAfetch(), () => getSettings().serviceKey),
    },
    async cutIntoChunks(text, signal) {
      // Exactly 100,000 characters are still cut here, 100,001 go to a thread. Both ways end in
      // the same cutIntoChunks, so the length does not change the chunks. Only the thread is given
      // the signal.
      if (text.length > SHORT_TEXT) return runInThread(programs.chunks, text, signal)
      // Imported on first use, so that the start of the program does not load the chunking.
      return (await import('./chunking')).cutIntoChunks(text)
    },
  })
  const mineru = new MineruParses(path => secrets.resolve(path))

  /** The page asks for a change of one file, after which there may be something to do. */
  const change = (work: (fileId: number) => Promise<void>) =>
    checked(id, async (_, fileId) => {
      // If this fails, the error goes to the page and the worker is not woken.
      await work(fileId)
      worker.wake()
      return { success: true }
    })

  let starting: NodeJS.Timeout | undefined
  return {
    name: 'Knowledge base',
    async start() {
      // Has to come before isMissing is asked, since it can put a database in the place that is
      // looked at there.
      await migrateLegacyKnowledgeBaseDatabase(userData)
      // Without a database a pass of the worker finds nothing and opens nothing, so it need not be
      // delayed.
      if (file.isMissing()) worker.start()
      else starting = setTimeout(() => worker.start(), DELAY_AFTER_START)
    },
    stop() {
      // Otherwise a stop within the first three seconds would be followed by a start of the
      // worker.
      clearTimeout(starting)
      mineru.stop()
      worker.stop()
    },
    answers: {
      'kb:list': () => bases.list(),
      'kb:find-damaged': () => file.findDamaged(),
      'kb:create': checked(CreateKnowledgeBaseSchema, (_, request) => bases.create(request)),
      'kb:update': checked(UpdateKnowledgeBaseSchema, (_, request) => bases.update(request)),
      'kb:delete': checked(id, (_, knowledgeBaseId) =>
        tellOutcome('kb_delete', { knowledgeBaseId }, async () => {
          // The records go first. If that fails, the worker keeps its file; once they are gone,
          // the abort ends work whose result has no place any more.
          await bases.delete(knowledgeBaseId)
          worker.leave({ knowledgeBaseId })
        }),
      ),
      'kb:search': checked(id, z.string(), (_, knowledgeBaseId, query) => {
        assertKnowledgeBaseId(knowledgeBaseId)
        if (!query.trim()) throw new Error('Search query is required')
        // 990 letters with 11 blanks around them are refused too, although only 990 would be
        // searched for.
        if (query.length > LONGEST_QUERY) throw new Error(`Search query too long (max ${LONGEST_QUERY} characters)`)
        return searchKnowledgeBase(knowledgeBaseId, query.trim(), {
          getBase,
          hasChunks: base => bases.hasChunks(base),
          vectors: chunks.vectors,
        })
      }),
      'kb:file:count': checked(id, (_, knowledgeBaseId) => bases.countFiles(knowledgeBaseId)),
      'kb:file:list-paginated': checked(id, z.number(), z.number(), (_, knowledgeBaseId, offset, limit) =>
        bases.listFilesPaginated(knowledgeBaseId, offset, limit),
      ),
      'kb:file:get-metas': checked(id, z.array(id), (_, knowledgeBaseId, fileIds) =>
        bases.getFileMetas(knowledgeBaseId, fileIds),
      ),
      'kb:file:read-chunks': checked(id, z.array(ChunkReferenceSchema), (_, knowledgeBaseId, wanted) =>
        chunks.readChunks(knowledgeBaseId, wanted),
      ),
      'kb:file:upload': checked(id, KnowledgeBaseUploadSchema, async (_, knowledgeBaseId, upload) => {
        const added = await bases.addFile(knowledgeBaseId, upload)
        worker.wake()
        return added
      }),
      'kb:file:retry': checked(id, z.boolean(), async (_, fileId, useRemoteParsing) => {
        // Does by hand what change does, as that passes on nothing but the id.
        await bases.retryFile(fileId, useRemoteParsing)
        worker.wake()
        return { success: true }
      }),
      'kb:file:pause': change(async fileId => {
        // The state is written before the worker is told. A refusal, for a file that is not
        // processing, therefore leaves the worker alone, and an aborted one finds the file already
        // paused.
        await bases.pauseFile(fileId)
        worker.pause(fileId)
      }),
      'kb:file:resume': change(fileId => bases.resumeFile(fileId)),
      'kb:file:delete': checked(id, (_, fileId) =>
        tellOutcome('file_delete', { fileId }, async () => {
          await bases.deleteFile(fileId)
          worker.leave({ fileId })
        }),
      ),
      'parser:test-mineru': checked(z.string(), (_, apiToken) => mineru.test(apiToken)),
      'parser:parse-file-with-mineru': checked(MineruParseSchema, (_, request) => mineru.parse(request)),
      'parser:cancel-mineru-parse': checked(z.string(), (_, filePath) => {
        mineru.cancel(filePath)
        return { success: true }
      }),
    },
  }
}

/** For channels that tell a failure in place of failing. */
async function tellOutcome(operation: string, extras: object, work: () => Promise<void>): Promise<Outcome> {
  try {
    // Awaited inside the try, or a rejection would pass by the catch and reach the page as a
    // failure.
    await work()
    return { success: true }
  } catch (error) {
    reportFailure('knowledge-base-ipc', operation, error, extras)
    return { success: false, error: error instanceof Error ? error.message : String(error) }
  }
}
