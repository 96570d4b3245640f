// A model searches the documents that people have collected in a knowledge base, and reads on where it has found something.
import type { KnowledgeBaseChunkReference } from '../../../../shared/knowledge-base/requests'
import { numberField, stringField } from '../../../../shared/records'
import { platform } from '../../../platform/desktop/platform'
import { formatArrayOutput, joinLines, labelled, toTextModelOutput } from '../output/model-output'
import type { ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'

/** The model reads the names of the newest ones; it finds all others by searching. */
const NAMED_FILES = 50

/**
 * The flag settles three things together: whether list_files is handed out, whether the
 * description mentions it, and whether search hits carry file ids.
 */
interface Situation {
  /** The tools for the files of this machine have a `list_files` too, which then takes the place of this one. */
  isAgent: boolean
}

/** Fails when the knowledge base can't be read. */
export async function getToolSet(
  knowledgeBaseId: number,
  knowledgeBaseName: string,
  { isAgent }: Situation,
): Promise<ToolGroup> {
  const controller = platform.getKnowledgeBaseController()
  // list_files is split off here so that it can be left out for an agent; the other three tools
  // are handed out either way.
  const { list_files, ...tools } = buildTools(knowledgeBaseId, isAgent)
  // Asks for one batch from offset 0, and the status filter comes after it. With 50 files of which
  // 3 are not done, the description names 47 and doesn't fill up from older ones.
  const newest = await controller.listFilesPaginated(knowledgeBaseId, 0, NAMED_FILES)
  const names = newest.filter(({ status }) => status === 'done').map(({ filename }) => filename)
  return {
    description: describeKnowledgeBase(knowledgeBaseName, names, isAgent),
    tools: isAgent ? tools : { ...tools, list_files },
  }
}

/**
 * The knowledge base id is bound here and no input schema asks for one, so a model can't pick
 * another knowledge base. Each tool comes as a pair: execute returns raw data or a hint, and
 * toModelOutput turns that into text. A rejected controller call is not caught here and reaches
 * whoever runs the tool.
 */
function buildTools(knowledgeBaseId: number, tellsIds: boolean) {
  const controller = platform.getKnowledgeBaseController()
  return {
    query_knowledge_base: {
      description: `Search the knowledge base with a semantic query. Returns relevant document chunks.

Call this when the user's question is related to the attached documents and searching would help you answer more accurately. For greetings, chit-chat, or questions clearly unrelated to the knowledge base, answer directly. For follow-up questions on the same topic, reuse earlier results when they still apply.`,
      inputSchema: toolInput<{ query: string }>(
        {
          query: {
            type: 'string',
            description: 'The search query - rephrase the user question for better semantic matching',
          },
        },
        ['query'],
      ),
      // read_file_chunks and get_files_meta need file ids. An agent has no list_files from here to
      // learn them, so its search hits must carry them; in a plain chat the hits leave them out
      // and list_files supplies them.
      execute: ({ query }: { query: string }) => controller.search(knowledgeBaseId, query),
      toModelOutput: toTextModelOutput(results => formatSearchResults(results, tellsIds)),
    },
    get_files_meta: {
      description:
        'Get metadata for files in the current knowledge base. Use this to find out more about files returned from a search, like filename, size, and total number of chunks.',
      inputSchema: toolInput<{ fileIds: number[] }>(
        {
          fileIds: {
            type: 'array',
            items: { type: 'number' },
            description: 'An array of file IDs to get metadata for.',
          },
        },
        ['fileIds'],
      ),
      // An empty array is answered with a hint and never reaches the controller. The hint is a
      // string rather than a list, and formatArrayOutput hands strings through as they are, so the
      // model reads exactly this sentence.
      execute: async ({ fileIds }: { fileIds: number[] }) =>
        fileIds.length ? controller.getFilesMeta(knowledgeBaseId, fileIds) : 'Please provide an array of file IDs.',
      toModelOutput: toTextModelOutput(formatFileMeta),
    },
    read_file_chunks: {
      description:
        'Read content chunks from specified files in the current knowledge base. Use this to get the text content of a document.',
      inputSchema: toolInput<{ chunks: KnowledgeBaseChunkReference[] }>(
        {
          chunks: {
            type: 'array',
            items: {
              type: 'object',
              properties: {
                fileId: { type: 'number', description: 'The ID of the file.' },
                chunkIndex: { type: 'number', description: 'The index of the chunk to read, start from 0.' },
              },
              required: ['fileId', 'chunkIndex'],
              additionalProperties: false,
            },
          },
        },
        ['chunks'],
      ),
      // As in get_files_meta, an empty request gets a hint that formatChunks passes on unchanged.
      // A chunk is addressed by file id and by its index in that file, counted from 0.
      execute: async ({ chunks }: { chunks: KnowledgeBaseChunkReference[] }) =>
        chunks.length
          ? controller.readFileChunks(knowledgeBaseId, chunks)
          : 'Please provide an array of chunks to read.',
      toModelOutput: toTextModelOutput(formatChunks),
    },
    list_files: {
      description:
        'List all files in the current knowledge base. Returns file ID, filename, and chunk count for each file.',
      inputSchema: toolInput<{ page: number; pageSize: number }>(
        {
          page: { type: 'integer', description: 'The page number to list, start from 0.' },
          pageSize: { type: 'integer', description: 'The number of files to list per page.' },
        },
        ['page', 'pageSize'],
      ),
      // Pages count from 0, so page 2 with a size of 20 skips 40 files. The offset counts files of
      // every status, because the filter runs only on the page that was fetched; a page can
      // therefore show fewer files than pageSize without being the last one.
      async execute({ page, pageSize }: { page: number; pageSize: number }) {
        const files = await controller.listFilesPaginated(knowledgeBaseId, page * pageSize, pageSize)
        // Renames chunk_count to chunkCount, the field that formatFileMeta reads; without this the
        // "Chunks" line would vanish. The status is dropped, as it would be "done" on each file
        // that is left.
        return files
          .filter(({ status }) => status === 'done')
          .map(({ id, filename, chunk_count: chunkCount }) => ({ id, filename, chunkCount }))
      },
      toModelOutput: toTextModelOutput(formatFileMeta),
    },
  }
}

/** With the id of each file a model can read on in it. */
const formatSearchResults = (output: unknown, tellsIds: boolean) =>
  formatArrayOutput(output, (hit, index) =>
    joinLines([
      `Result ${index + 1}`,
      `Source: ${stringField(hit, 'filename') ?? 'Unknown file'}`,
      tellsIds ? labelled('ID', numberField(hit, 'fileId')) : undefined,
      labelled('Chunk', numberField(hit, 'chunkIndex')),
      labelled('Section', stringField(hit, 'sectionPath')),
      labelled('Score', numberField(hit, 'score')?.toFixed(3)),
      'Text:',
      stringField(hit, 'text') ?? '',
    ]),
  )

/**
 * Serves both get_files_meta and list_files. A field that is missing loses its whole line, so the
 * files of list_files show no "Status". A file without a name is called by its position in the
 * answer, such as "File 2".
 */
const formatFileMeta = (output: unknown) =>
  formatArrayOutput(output, (file, index) =>
    joinLines([
      `File ${index + 1}`,
      `Name: ${stringField(file, 'filename') ?? `File ${index + 1}`}`,
      labelled('ID', numberField(file, 'id')),
      labelled('Chunks', numberField(file, 'chunkCount')),
      labelled('Status', stringField(file, 'status')),
    ]),
  )

/**
 * The heading counts positions in this answer from 1, while the "Chunk" line gives the index
 * within the file, from 0. Chunk 0 of a file, read first, shows as "Chunk 1" and then "Chunk: 0".
 * "Content:" stays even when the text is empty, since joinLines drops only undefined.
 */
const formatChunks = (output: unknown) =>
  formatArrayOutput(output, (chunk, index) =>
    joinLines([
      `Chunk ${index + 1}`,
      `Source: ${stringField(chunk, 'filename') ?? 'Unknown file'}`,
      labelled('Chunk', numberField(chunk, 'chunkIndex')),
      labelled('Section', stringField(chunk, 'sectionPath')),
      'Content:',
      stringField(chunk, 'text') ?? '',
    ]),
  )

/**
 * Names only the documents it is given, which getToolSet has already narrowed to finished ones.
 * The line about list_files has to follow the same flag as the tool itself, or the model would be
 * told of a tool that it doesn't get from here.
 */
function describeKnowledgeBase(name: string, documents: readonly string[], isAgent: boolean): string {
  // Joining no names gives an empty string, which is falsy, so the placeholder takes its place.
  const list = documents.map(document => `- "${document}"`).join('\n') || '(No files available yet)'
  return `
## Knowledge Base: "${name}"
You have access to a knowledge base containing these documents:
${list}

### Tools:
- **query_knowledge_base**: semantic search over the documents
- **read_file_chunks**: read document content
- **get_files_meta**: get file metadata${isAgent ? '' : '\n- **list_files**: list all files, page by page'}

### When to search:
- Search when the question relates to these documents and searching would help you answer accurately.
- Answer greetings, small talk and questions clearly unrelated to the knowledge base directly, without searching.
- For follow-ups on the same topic reuse earlier results. Search again when the topic meaningfully shifts, or when the earlier results do not cover the new question.
`
}
