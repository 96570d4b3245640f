// The commands that a model can give, with what it reads of them. Each domain's functions load with its first command.
import type { CommandCall, DomainCommands, ParsedArguments } from './command-line'

/** Goes with every answer, so that a model can tell what it is talking to. */
export const PARLANE_CLI_API_VERSION = 1

/**
 * The keys are the domains a CatalogEntry may name, and what the help lists as `domains`. An
 * import runs when its function is called, so listing or finding commands loads none of them.
 */
const domainLoaders = {
  account: async (): Promise<DomainCommands> => (await import('./account-commands')).accountCommands,
  settings: async (): Promise<DomainCommands> => (await import('./settings-commands')).settingsCommands,
  chats: async (): Promise<DomainCommands> => (await import('./chat-commands')).chatCommands,
  image: async (): Promise<DomainCommands> => (await import('./image-commands')).imageCommands,
}

/**
 * `path` joined with blanks must be the key of a function in the domain's commands, as in `chats
 * list`. Its words stay in lower case, because findCommand lowers only the words given.
 */
interface CatalogEntry {
  domain: keyof typeof domainLoaders
  path: readonly string[]
  usage: string
  description: string
}

export const parlaneCliCommandCatalog: readonly CatalogEntry[] = [
  {
    domain: 'account',
    path: ['version'],
    usage: 'parlane version',
    description: 'Show installed Parlane client version and platform.',
  },
  {
    domain: 'account',
    path: ['account', 'status'],
    usage: 'parlane account status',
    description: 'Show whether the user is signed in to their Parlane account.',
  },
  {
    domain: 'settings',
    path: ['settings', 'list'],
    usage: 'parlane settings list',
    description: 'List settings exposed through the read-only CLI allowlist.',
  },
  {
    domain: 'settings',
    path: ['settings', 'get'],
    usage: 'parlane settings get <key>',
    description: 'Read one allowlisted setting.',
  },
  {
    domain: 'chats',
    path: ['chats', 'list'],
    usage: 'parlane chats list [--limit 10] [--cursor 0] [--archived]',
    description: 'List conversation metadata.',
  },
  {
    domain: 'chats',
    path: ['chats', 'search'],
    usage: 'parlane chats search <query> [--limit 10]',
    description: 'Search message text across conversation history.',
  },
  {
    domain: 'chats',
    path: ['chats', 'read'],
    usage: 'parlane chats read <session-id> [--limit 20] [--cursor 0]',
    description: 'Read compact user/assistant messages from one conversation.',
  },
  {
    domain: 'image',
    path: ['image', 'generate'],
    usage:
      'parlane image generate --prompt <text> [--provider <id>] [--model <id-or-name>] [--count 1] [--aspect-ratio <ratio>]',
    description:
      'Request approval, then start a callback-driven image background task. Never poll for completion. When the user names a model, pass --model (model id or display name); without --model the first catalog model is used.',
  },
  {
    domain: 'image',
    path: ['image', 'status'],
    usage: 'parlane image status <record-id>',
    description: 'Inspect one image record after a callback, on explicit request, or for recovery. Do not poll it.',
  },
  {
    domain: 'image',
    path: ['image', 'history'],
    usage: 'parlane image history [--limit 10] [--cursor 0]',
    description: 'List the device-wide Image Creator history, not only the current conversation.',
  },
  {
    domain: 'image',
    path: ['image', 'models'],
    usage: 'parlane image models',
    description:
      'List configured image-capable models without exposing provider credentials. Run this when the user asks which models exist or names a model you cannot resolve.',
  },
]

/** What models also try for the state of the account, as a command that exists. */
export function replaceAlias(words: readonly string[]): readonly string[] {
  const [first = '', ...others] = words
  // `whoami`, `status` and a bare `account` become `account status`, with further words kept:
  // `status x` gives `account status x`. An `account` with words after it is left alone, so
  // `account status` isn't doubled. Only the first word is looked at, so `image status` stays as
  // it is.
  const isAlias = /^(?:status|whoami)$/i.test(first) || (/^account$/i.test(first) && others.length === 0)
  return isAlias ? ['account', 'status', ...others] : words
}

/** The command with the most words that the given ones begin with, in whatever case. */
export function findCommand(words: readonly string[]): CatalogEntry | undefined {
  // Too few words never match, since a missing one is undefined. `Chats READ Ab1` finds `chats
  // read`, and the id stays with the caller in its own case. The sort works on the array that
  // filter made, so the catalogue keeps its order; without a match the first item is undefined.
  return parlaneCliCommandCatalog
    .filter(({ path }) => path.every((word, index) => word === words[index]?.toLowerCase()))
    .sort((one, other) => other.path.length - one.path.length)[0]
}

/**
 * Loads the entry's domain and runs the function filed under its words. `call` is passed on as it
 * came, so a command must cope without it.
 */
export async function executeCatalogCommand(
  { domain, path }: CatalogEntry,
  parsed: ParsedArguments,
  call?: CommandCall,
) {
  const name = path.join(' ')
  const commands = await domainLoaders[domain]()
  const run = commands[name]
  // DomainCommands has plain strings as keys, so the type check can't tell that an entry lacks its
  // function; it shows only here.
  if (!run) throw new Error(`Parlane CLI command is registered without an implementation: ${name}`)
  return run(parsed, call)
}

/** Of all commands, or of those of one domain or first word. */
export function commandHelp(word?: string) {
  // `version` gives that one command, while `account` gives both `version` and `account status`,
  // since the domain counts too. The word is compared as it is: `Chats` finds none, and the answer
  // then has an empty list beside the domains and notes.
  return {
    apiVersion: PARLANE_CLI_API_VERSION,
    virtual: true,
    commands: parlaneCliCommandCatalog
      .filter(({ domain, path }) => word === undefined || domain === word || path[0] === word)
      .map(({ path, usage, description }) => ({ command: path.join(' '), usage, description })),
    domains: Object.keys(domainLoaders),
    notes: [
      'This is a controlled virtual CLI, not a system shell.',
      'Conversation history reads do not require approval, unless the conversation holds texts of others.',
      'Images cost the user money: each request is approved by the user, and one runs at a time. Ask for several of the same with --count.',
      'Settings access is read-only. Guide users to Parlane Settings for changes.',
    ],
  }
}
