// The commands that a model can give, with what it reads of them. Each domain's functions load with its first command.
import type { DomainCommands, ParsedArguments } from './command-line'

/** Goes with every answer, so that a model can tell what it is talking to. */
export const PARLANE_CLI_API_VERSION = 1

const domainLoaders = {
  account: async (): Promise<DomainCommands> => (await import('./account-commands')).accountCommands,
  settings: async (): Promise<DomainCommands> => (await import('./settings-commands')).settingsCommands,
  chats: async (): Promise<DomainCommands> => (await import('./chat-commands')).chatCommands,
}

interface CatalogEntry {
  domain: keyof typeof domainLoaders
  path: readonly string[]
  usage: string
  description: string
}

// The commands for pictures join with the picture creator.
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
]

/** What models also try for the state of the account, as a command that exists. */
export function replaceAlias(words: readonly string[]): readonly string[] {
  const [first = '', ...others] = words
  const isAlias = /^(?:status|whoami)$/i.test(first) || (/^account$/i.test(first) && others.length === 0)
  return isAlias ? ['account', 'status', ...others] : words
}

/** The command with the most words that the given ones begin with, in whatever case. */
export function findCommand(words: readonly string[]): CatalogEntry | undefined {
  return parlaneCliCommandCatalog
    .filter(({ path }) => path.every((word, index) => word === words[index]?.toLowerCase()))
    .sort((one, other) => other.path.length - one.path.length)[0]
}

export async function executeCatalogCommand({ domain, path }: CatalogEntry, parsed: ParsedArguments) {
  const name = path.join(' ')
  const commands = await domainLoaders[domain]()
  const run = commands[name]
  if (!run) throw new Error(`Parlane CLI command is registered without an implementation: ${name}`)
  return run(parsed)
}

/** Of all commands, or of those of one domain or first word. */
export function commandHelp(word?: string) {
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
      'Settings access is read-only. Guide users to Parlane Settings for changes.',
    ],
  }
}
