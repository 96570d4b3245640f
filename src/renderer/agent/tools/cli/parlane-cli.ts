// A small command line over the program's own data. Every command is a function of the program, and only reads.
import { getErrorMessage } from '../../../../shared/errors/error-status'
import type { ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { commandHelp, executeCatalogCommand, findCommand, PARLANE_CLI_API_VERSION, replaceAlias } from './catalog'
import { type ParlaneCliInput, ParlaneCliUsageError, parseArguments, parseParlaneCliInput } from './command-line'

const HELP_WORDS = new Set(['help', '--help', '-h'])

/** Whatever goes wrong is an answer too, from which the model can go on. */
export async function executeParlaneCli(input: ParlaneCliInput): Promise<Record<string, unknown>> {
  let command = 'parlane'
  try {
    const { argv: words, displayCommand } = parseParlaneCliInput(input)
    command = displayCommand
    const argv = replaceAlias(words)
    const [first, second] = argv.map(word => word.toLowerCase())
    if (first === undefined || HELP_WORDS.has(first)) return { ok: true, command: 'help', ...commandHelp(second) }
    if (first === 'capabilities') return { ok: true, command: 'capabilities', ...commandHelp() }
    const entry = findCommand(argv)
    if (!entry)
      return { ok: false, command, error: `Unsupported parlane_cli command: ${command}`, ...commandHelp(first) }
    const result = await executeCatalogCommand(entry, parseArguments(argv.slice(entry.path.length)))
    return { ok: true, command: entry.path.join(' '), apiVersion: PARLANE_CLI_API_VERSION, ...result }
  } catch (error) {
    return {
      ok: false,
      command,
      apiVersion: PARLANE_CLI_API_VERSION,
      error: getErrorMessage(error),
      ...(error instanceof ParlaneCliUsageError && { kind: 'usage' }),
    }
  }
}

export function buildParlaneCliToolSet(): ToolGroup {
  return {
    description: getParlaneCliDescription(),
    tools: {
      parlane_cli: {
        description:
          'A controlled virtual command line, not a shell, that reads the settings of Parlane and the history of conversations. Prefer `argv`: its words are taken as they are.',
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
        execute: executeParlaneCli,
      },
    },
  }
}

const getParlaneCliDescription = () => `
### Parlane Virtual CLI
Use \`parlane_cli\` to read the settings of Parlane and the history of conversations. Prefer structured \`argv\`. It is a controlled tool of the app, not a real shell.
- Reading history needs no approval: ["chats", "list", "--limit", "10"], ["chats", "search", "release notes"], ["chats", "read", "<session-id>"].
- Safe settings can be read, not changed: ["settings", "list"], ["settings", "get", "appearance.theme"]. To change one, guide the user to the location that comes with it.
`
