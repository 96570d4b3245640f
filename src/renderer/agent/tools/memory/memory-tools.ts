/*
 * Gives a model two tools, to save and to delete entries in a lasting memory, and the prompt text
 * that tells it when to use them. Both work on one scope, fixed when the tools are built. Before a
 * change, each checks whether the chat may follow others and whether it has full access, and
 * requests approval where the first holds without the second. Failures that the memory store
 * reports come back as results with an error field, which the shared formatter turns into text.
 */
import { MEMORY_ENTRY_MAX_CHARS } from '../../../../shared/settings/session-settings'
import { translate } from '../../../locales/translate'
import {
  addMemoryForScope,
  deleteMemoryForScope,
  GLOBAL_SCOPE,
  listMemoriesForScope,
  type MemoryScope,
} from '../../memory/memories'
import { mayFollowOthers, requestActionApproval } from '../approval/request-approval'
import { formatMemoryOutput, toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'

interface MemoryToolsOptions {
  /**
   * Used only to find out whether this chat may follow others; where memories are kept depends on
   * the scope alone.
   */
  sessionId: string
  /** Nobody is asked. */
  hasFullAccess: boolean
  /**
   * Falls back to the global scope when left out.
   */
  scope?: MemoryScope
  /** That of the interface, so that people can read in the settings what is remembered. */
  languageName?: string
}

/** The prompt of a chat keeps the memories that it began with: what is written here shows in later chats. */
export function buildAgentMemoryTools({
  sessionId,
  hasFullAccess,
  scope = GLOBAL_SCOPE,
  languageName,
}: MemoryToolsOptions): ToolGroup {
  // Both tools return either a message or an error, so one formatter serves them: a message is
  // read as it stands, an error with "Error: " before it.
  const toModelOutput = toTextModelOutput(formatMemoryOutput)
  return {
    description: describeMemory(scope, languageName),
    tools: {
      save_memory: {
        description: `Save a durable fact to persistent memory. It becomes part of the system prompt in future sessions; the current session keeps its frozen snapshot. Save only facts that will still matter across sessions: stable user preferences, environment details, corrections to your approach, project-level conventions. Never save one-off task state, secrets, or anything that the user asked to keep out of memory. Keep each entry a single compact fact under ${MEMORY_ENTRY_MAX_CHARS} characters.${languageName ? ` Write the content in the user's preferred language: ${languageName}.` : ''}`,
        inputSchema: toolInput<{ content: string }>(
          {
            content: {
              type: 'string',
              description: 'The fact to remember, as one compact self-contained sentence or two',
            },
          },
          ['content'],
        ),
        async execute({ content }: { content: string }, context: ToolCallContext) {
          // Looked up even with full access, because the answer also decides whether the entry is
          // marked as unread below.
          const followsOthers = await mayFollowOthers(sessionId)
          // The request stands before the write and shows the full text to be saved. A chat that
          // follows nobody else saves without asking.
          if (followsOthers && !hasFullAccess) {
            const title = translate('Save Memory')
            requestActionApproval(context, { action: 'memory.save', title, preview: content })
          }
          // Every later chat begins with it, and has to know whether others may speak there.
          const isUnread = followsOthers && hasFullAccess
          // The mark is set only for an entry that was saved without asking in a chat that may
          // follow others. In other cases the option is left out altogether rather than sent as
          // false.
          const addition = await addMemoryForScope(scope, content, isUnread ? { isUnread } : {})
          // A refused entry isn't thrown: the model reads the reason and can try again with other
          // content.
          if (!addition.ok) return { error: addition.error }
          return {
            message: `Memory saved with id ${addition.entry.id}. It will be loaded in future agent sessions.`,
          }
        },
        toModelOutput,
      },
      delete_memory: {
        description:
          'Delete a stale or incorrect memory entry by its id. Ids appear as "[id]" prefixes in the Memories section of the system prompt. The current session keeps its frozen snapshot; the deletion applies to future sessions.',
        inputSchema: toolInput<{ id: string }>(
          { id: { type: 'string', description: 'The id of the memory entry to delete' } },
          ['id'],
        ),
        async execute({ id }: { id: string }, context: ToolCallContext) {
          // The entry is looked up first because the approval has to show its content, while the
          // model supplies only an id.
          const entry = (await listMemoriesForScope(scope)).find(entry => entry.id === id)
          // The cheap checks come first, so the chat is looked up only when there is an entry to
          // delete and no full access. An unknown id asks nobody.
          if (entry && !hasFullAccess && (await mayFollowOthers(sessionId))) {
            const title = translate('Delete Memory')
            requestActionApproval(context, { action: 'memory.delete', title, preview: entry.content })
          }
          // Runs for an unknown id too, and its own answer decides between the message and the
          // error. That also covers an entry that has gone since the lookup.
          const wasThere = await deleteMemoryForScope(scope, id)
          return wasThere ? { message: `Memory ${id} deleted.` } : { error: `No memory found with id ${id}.` }
        },
        toModelOutput,
      },
    },
  }
}

/**
 * Two of the lines are conditional: one for the scope of an assistant, one for a known language.
 * Where the condition fails, the array holds false, undefined or an empty string in their place.
 */
function describeMemory(scope: MemoryScope, languageName: string | undefined): string {
  const lines = [
    'You have a memory across sessions. Its entries appear in the Memories section of the system prompt when a session starts.',
    'The prompt is a frozen snapshot, so what you write applies to future sessions only.',
    'When the user states a durable preference or corrects your approach, or when you learn a stable fact about the environment, save it with save_memory right away.',
    'When a memory turns out to be wrong or obsolete, delete it with delete_memory and save a corrected entry if needed.',
    'Never store secrets such as API keys and passwords, or information that the user asked you not to keep.',
    scope.type === 'copilot' &&
      'This memory belongs to the assistant persona of this conversation. It is loaded only in future sessions that use the same assistant.',
    languageName &&
      `Write memory content in ${languageName} whatever the language of the conversation, so that it stays readable in Settings.`,
  ]
  // Drops those empty places before the bullets are added; otherwise the prompt would contain
  // lines such as "- false" or "- undefined".
  return `
## Persistent Memory
${lines
  .filter(Boolean)
  .map(line => `- ${line}`)
  .join('\n')}
`
}
