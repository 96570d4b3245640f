// A small command line over the program's own data. Every command is a function of the program. All of them only read,
// except the one that has pictures made.
import { getErrorMessage } from '../../../../shared/errors/error-status'
import { AppActionApprovalPausedError } from '../../../core/pauses/approvals'
import { translate } from '../../../locales/translate'
import { mayFollowOthers, requestActionApproval } from '../approval/request-approval'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { commandHelp, executeCatalogCommand, findCommand, PARLANE_CLI_API_VERSION, replaceAlias } from './catalog'
import {
  type CommandCall,
  type ParlaneCliInput,
  ParlaneCliUsageError,
  parseArguments,
  parseParlaneCliInput,
} from './command-line'

/**
 * What executeParlaneCli can't learn from the single call: which chat it belongs to, and whether
 * that chat is free of questions. It is fixed when the tool group is built, so a change of access
 * needs a new group.
 */
interface CliSituation {
  sessionId: string
  /** Nobody is asked. */
  hasFullAccess: boolean
}

/**
 * Compared with the first word after it has been lowercased, so HELP counts as well. Further along
 * in a command these words have no special meaning here.
 */
const HELP_WORDS = new Set(['help', '--help', '-h'])

interface ParlaneCliOptions {
  /**
   * Left out, no stop signal is known, so every error save the approval pause comes back as an
   * answer.
   */
  call?: CommandCall
  /** Runs before a command that reads other chats; throws the pause where people have to be asked. */
  allowChats?(command: string): Promise<void>
}

/** Whatever goes wrong is an answer too, from which the model can go on. Only a question to people and their stop are thrown. */
export async function executeParlaneCli(
  input: ParlaneCliInput,
  { call, allowChats }: ParlaneCliOptions = {},
): Promise<Record<string, unknown>> {
  // Stands in until parsing has succeeded, so that an input that can't be parsed still has a
  // command name in its error answer.
  let command = 'parlane'
  try {
    const { argv: words, displayCommand } = parseParlaneCliInput(input)
    command = displayCommand
    const argv = replaceAlias(words)
    // Lowercased copies serve the help check and the choice of help alone. argv keeps its case for
    // findCommand and the arguments, where a search text or a prompt must stay as typed.
    const [first, second] = argv.map(word => word.toLowerCase())
    if (first === undefined || HELP_WORDS.has(first)) return { ok: true, command: 'help', ...commandHelp(second) }
    if (first === 'capabilities') return { ok: true, command: 'capabilities', ...commandHelp() }
    // Looked up after replaceAlias, so an alias reaches the same entry, and the same question
    // about chats, as the full name.
    const entry = findCommand(argv)
    if (!entry)
      return { ok: false, command, error: `Unsupported parlane_cli command: ${command}`, ...commandHelp(first) }
    // Has to come before the command runs: the pause is thrown from here, and nothing has been
    // read by then. A caller that gives no allowChats gets the chats without a question.
    if (entry.domain === 'chats') await allowChats?.(command)
    // The words of the path are cut off first. For ["settings", "get", "appearance.theme"] and a
    // path of two words, parseArguments sees just ["appearance.theme"].
    const result = await executeCatalogCommand(entry, parseArguments(argv.slice(entry.path.length)), call)
    // The result is spread last, so a field of its own named ok or command would win over the ones
    // set here.
    return { ok: true, command: entry.path.join(' '), apiVersion: PARLANE_CLI_API_VERSION, ...result }
  } catch (error) {
    // The pause must reach the caller, or the model would read the question as a failed command.
    // After a stop any error is passed on, whatever its type.
    if (error instanceof AppActionApprovalPausedError || call?.abortSignal?.aborted) throw error
    return {
      ok: false,
      command,
      apiVersion: PARLANE_CLI_API_VERSION,
      error: getErrorMessage(error),
      ...(error instanceof ParlaneCliUsageError && { kind: 'usage' }),
    }
  }
}

export function buildParlaneCliToolSet({ sessionId, hasFullAccess }: CliSituation): ToolGroup {
  return {
    description: getParlaneCliDescription(),
    tools: {
      parlane_cli: {
        description:
          'A controlled virtual command line, not a shell, that reads the settings of Parlane and the history of conversations, and has images made. Prefer `argv`: its words are taken as they are.',
        inputSchema: toolInput<ParlaneCliInput>(
          {
            argv: {
              type: 'array',
              items: { type: 'string' },
              description: 'The words of the command, for example ["settings", "get", "appearance.theme"]',
            },
            command: {
              type: 'string',
              description: 'The same as one text, for example: parlane chats list --limit 5. Prefer `argv`.',
            },
          },
          [],
        ),
        // sessionId is set after the spread and so wins over one in the context.
        execute: (input: ParlaneCliInput, context: ToolCallContext) =>
          executeParlaneCli(input, {
            call: { ...context, sessionId },
            // Who looks for an earlier chat reads several: what they hold counts for all else, not for this.
            async allowChats(command) {
              // Full access ends the check before mayFollowOthers is even asked. Otherwise the
              // question comes up only when that call says yes for this chat.
              if (hasFullAccess || !(await mayFollowOthers(sessionId, 'parlane_cli'))) return
              const title = translate('Read other chats')
              requestActionApproval(context, { action: 'chats.read', title, preview: command })
            },
          }),
      },
    },
  }
}

/**
 * Set as the last thing in the module, so buildParlaneCliToolSet can't be called before loading
 * has finished. The commands quoted here are plain text: when the catalog changes, they have to be
 * changed by hand.
 */
const getParlaneCliDescription = () => `
### Parlane Virtual CLI
Use \`parlane_cli\` to read the settings of Parlane and the history of conversations, and to have images made. Prefer structured \`argv\`. It is a controlled tool of the app, not a real shell.
- Reading history needs no approval, unless this conversation holds texts of others such as files and web pages: ["chats", "list", "--limit", "10"], ["chats", "search", "release notes"], ["chats", "read", "<session-id>"].
- Safe settings can be read, not changed: ["settings", "list"], ["settings", "get", "appearance.theme"]. To change one, guide the user to the location that comes with it.
- When the user wants an image made: ["image", "generate", "--prompt", "<text>"], with "--model" when the user names one. Parlane asks the user for approval, shows the images by itself and calls you back when they are ready. So end your turn after the request, and never poll. One request runs at a time: make the next one when you have been called back.
`
