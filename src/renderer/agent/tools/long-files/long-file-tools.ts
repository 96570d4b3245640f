/*
 * Builds the tools with which a model searches the large attachments of one chat, and the prompt
 * text that explains them. getToolSet settles once which model reorders the hits and fetches the
 * attachments for the description. The tools then share the bound attachment ids: a search gives
 * hits with parent ids, and those ids are used to read the larger blocks around them. Results go
 * through the formatters of long-file-output before the model sees them.
 */
import { toRagModelString } from '../../../../shared/knowledge-base/model-strings'
import type { LongFile } from '../../../../shared/long-files/requests'
import type { Settings } from '../../../../shared/settings/settings'
import { showLatestStates } from '../../../engine/attachments/long-files'
import { getSessionRagConfig } from '../../../models/hosted/long-file-config'
import { HOSTED_PROVIDER_ID } from '../../../models/hosted/use-parlane-ai-models'
import { platform } from '../../../platform/desktop/platform'
import { toTextModelOutput } from '../output/model-output'
import type { ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { formatAttachments, formatParents, formatSearchResults } from './long-file-output'

/**
 * More chunks are recalled than are ever returned, which leaves a reranking model something to
 * choose from: 20 candidates for at most 12 places.
 */
const RECALLED_CHUNKS = 20
const DEFAULT_RESULTS = 8
const MAX_RESULTS = 12

/**
 * The schema's default and bounds are advice to the model; execute applies both again for itself.
 */
interface SearchInput {
  query: string
  limit?: number
}

/** As "provider:model", for those whom the hosted service lets use one. */
async function getHostedRerankModel(serviceKey: string | undefined): Promise<string | undefined> {
  // Without a key there is nobody to ask, so no request is made.
  if (!serviceKey) return undefined
  const config = await getSessionRagConfig(serviceKey).catch(() => undefined) // It only makes the order better.
  // Needs both the capability and a named model. If either is missing, the result is falsy and the
  // search runs without reranking.
  const model = config?.capabilities?.session_attachment_rerank && config.models?.rerank
  if (!model) return undefined
  // The prefix is added only where it is missing, so an id that already carries it isn't prefixed
  // twice.
  return model.startsWith(`${HOSTED_PROVIDER_ID}:`) ? model : `${HOSTED_PROVIDER_ID}:${model}`
}

/** For the long files of one chat. No other file can be reached with them, whatever ids the model names. */
export async function getToolSet(
  attachmentIds: number[],
  { defaultRerankModel, serviceKey }: Pick<Settings, 'defaultRerankModel' | 'serviceKey'>,
): Promise<ToolGroup> {
  const controller = platform.getSessionAttachmentRagController()
  // A default model from the settings wins, and then the hosted configuration isn't requested at
  // all. The choice holds for as long as this tool set is used.
  const rerankModel = toRagModelString(defaultRerankModel) ?? (await getHostedRerankModel(serviceKey))
  // The description is a snapshot of the states at this moment. If the attachments can't be read,
  // the whole tool set fails with that error.
  return {
    description: describeLongFiles(await controller.getAttachments(attachmentIds)),
    tools: {
      list_session_attachments: {
        description: 'List large uploaded attachments in the current session and show their readiness status.',
        inputSchema: toolInput({}, []),
        // Asks again on each call, so a file that finished indexing after the description was
        // written shows up as ready here.
        execute: () => controller.getAttachments(attachmentIds),
        toModelOutput: toTextModelOutput(formatAttachments),
      },
      query_session_attachment: {
        description: 'Search across ready large uploaded attachments with a semantic query.',
        inputSchema: toolInput<SearchInput>(
          {
            query: { type: 'string', description: 'A semantic query rewritten from the user request' },
            limit: { type: 'integer', minimum: 1, maximum: MAX_RESULTS, default: DEFAULT_RESULTS },
          },
          ['query'],
        ),
        // The limit is rounded down and then kept between 1 and 12: 30 becomes 12, 0 becomes 1,
        // and 2.9 becomes 2. The default of 8 steps in only when the limit is undefined. With no
        // rerank model, reranking is switched off instead of being sent with a missing name.
        execute: ({ query, limit = DEFAULT_RESULTS }: SearchInput) =>
          controller
            .query({
              attachmentIds,
              query,
              plan: {
                recallTopK: RECALLED_CHUNKS,
                finalTopK: Math.min(Math.max(Math.floor(limit), 1), MAX_RESULTS),
                rerank: { enabled: rerankModel !== undefined, model: rerankModel },
              },
            })
            .catch(error => {
              // Has the states of the long files shown anew, then throws the same error on, so the
              // failed search still counts as failed for the caller.
              showLatestStates()
              throw error
            }),
        toModelOutput: toTextModelOutput(formatSearchResults),
      },
      read_session_attachment_parents: {
        description: 'Read parent blocks for search hits from large uploaded attachments.',
        inputSchema: toolInput<{ parentIds: number[] }>(
          {
            parentIds: {
              type: 'array',
              items: { type: 'number' },
              description: 'Parent block IDs returned by query_session_attachment',
            },
          },
          ['parentIds'],
        ),
        // The chat's own attachment ids go along with the parent ids, since those come from the
        // model and could name a block of some other file.
        execute: ({ parentIds }: { parentIds: number[] }) => controller.readParents({ parentIds, attachmentIds }),
        toModelOutput: toTextModelOutput(formatParents),
      },
    },
  }
}

/**
 * Sorts the files by status into ready, still indexing and failed; one with any other status is
 * not named. For files still indexing the exact status follows the name, as in "c" (pending).
 */
function describeLongFiles(files: readonly LongFile[]): string {
  const ready = files.filter(({ status }) => status === 'ready')
  const running = files.filter(({ status }) => status === 'pending' || status === 'indexing')
  const failed = files.filter(({ status }) => status === 'failed')
  const name = ({ filename }: LongFile) => `- "${filename}"`
  // A section without lines disappears together with its title. The ready section is given a
  // "(None yet)" line instead, so the model is always told when there is nothing to search.
  const section = (title: string, lines: string[]) => (lines.length > 0 ? `\n### ${title}\n${lines.join('\n')}\n` : '')
  return `
## Session Attachments
Large uploaded files are available through retrieval tools instead of full inline context. The conversation may contain <ATTACHMENT_FILE> tags with <RETRIEVAL_MODE>session_attachment_rag</RETRIEVAL_MODE>: they stand for real uploaded files whose full content is not in the prompt. When code execution is available, the same tags may also hold <SANDBOX_PATH> and <PARSED_SANDBOX_PATH>. Those tell where the files lie in the sandbox, and do not replace retrieval for questions about a document.
${section('Ready files', ready.length > 0 ? ready.map(name) : ['(None yet)'])}${section(
  'Still indexing',
  running.map(file => `${name(file)} (${file.status})`),
)}${section('Failed', failed.map(name))}
### Tools
- list_session_attachments: list the current large attachments and their status
- query_session_attachment: semantic search across the ready large attachments
- read_session_attachment_parents: read the larger parent blocks behind search hits

### Usage guidance
- Heed the attachment tags: one with a retrieval mode means that its content must be retrieved with these tools.
- First consider whether the current question might relate to a ready file.
- If it might, search with query_session_attachment before you answer, even when general knowledge seems enough.
- Query first, then read the most relevant parent blocks.
- Rewrite the request into a focused semantic query. In multi-turn conversations, add the earlier topic or entity names that make it specific.
- Do not use retrieval for clearly unrelated requests, such as general chat, writing that depends on no document, or simple calculations.
- For a file that is still indexing, tell the user that it is not ready instead of guessing.
- For a failed file, tell the user that indexing failed and ask them to retry instead of guessing.
`
}
