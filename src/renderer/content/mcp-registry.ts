// Well-known MCP servers that people can add with one choice. Each is a program, named as its own instructions name it.

export interface McpRegistryEntry {
  /** No other entry has it. */
  name: string
  /**
   * For people to read, and free to differ from name: 'e2b' is shown as "E2B Code Interpreter",
   * 'big-query' as "BigQuery". A new title leaves the name, by which entries are told apart, as it
   * was.
   */
  title: string
  /**
   * Mostly one or two sentences, but line breaks may occur: the text for Logfire has an empty line
   * before its second paragraph, so whatever shows it has to cope with more than one line.
   */
  description: string
  /** A brand whose picture ships with the program. All others show their initials. */
  icon?: string
  /** Where its instructions stand. */
  homepage: string
  /** With placeholders for what only the user knows. */
  configuration: {
    /**
     * The program that fetches the server and starts it, which has to be present on the user's
     * computer. npx and bunx run npm packages, uvx runs Python packages, docker runs an image, and
     * deno runs a module, here one from JSR. The union is closed, so a misspelt command fails at
     * compile time, and a new kind of runner has to be added here first.
     */
    command: 'npx' | 'uvx' | 'docker' | 'deno' | 'bunx'
    /**
     * One element for each argument, without quoting for a shell. An option and its value are thus
     * either two elements, as '--tenant' and 'YOUR_TENANT_ID_HERE', or one joined by an equals
     * sign, as `--read-token=${TOKEN}`. The order matters: what stands before the package or image
     * is meant for the runner, what stands after it for the server.
     */
    args: readonly string[]
    /**
     * Names are those that the server itself reads, so they can't be renamed to suit this list.
     * Values are strings throughout: Square gets 'true' and not a boolean, and Notion gets its
     * headers as JSON in a single string. Results of npx() and uvx() have the key env even where
     * it is undefined, while an entry written out by hand may lack it, so test the value and not
     * whether the key exists.
     */
    env?: Readonly<Record<string, string>>
  }
}

/**
 * The user's own key has to take the place of this text before the server can sign in. It occurs
 * as a whole value, as in BRAVE_API_KEY, as an argument of its own for Chroma, and inside a longer
 * argument for Paddle, so replacing only whole values would miss some. Other entries spell theirs
 * differently, such as '<YOUR_TOKEN>' for GitHub and GitLab or 'YOUR_BOT_TOKEN_HERE' for Slack; a
 * search for this one spelling does not find them.
 */
const KEY = 'YOUR_API_KEY_HERE'
/**
 * Works as KEY does, for services that speak of a token. For Notion it lies deepest: behind
 * "Bearer " in a header, within JSON that is itself the value of one environment variable. A token
 * put in there has to leave the quotes and braces around it intact, or the server gets JSON that
 * it can't parse.
 */
const TOKEN = 'YOUR_TOKEN_HERE'

/**
 * For servers of which no package is known to be theirs. A name that is only guessed could be registered by anybody,
 * whose program would then run here; this one is no valid name.
 */
const UNKNOWN_PACKAGE = '<PACKAGE_NAME>'

/**
 * Taken from the interface instead of being declared again, so that the two helpers below can't
 * drift away from what an entry allows.
 */
type Configuration = McpRegistryEntry['configuration']
const npx = (args: readonly string[], env?: Configuration['env']): Configuration => {
  return { command: 'npx', args: ['-y', ...args], env }
}
/**
 * Passes the arguments on as they are, because uvx installs without asking and needs no
 * counterpart to '-y'. The first element names the tool and the rest goes to it: with
 * 'basic-memory' and 'mcp', uvx starts basic-memory, which gets 'mcp' as its argument.
 */
const uvx = (args: readonly string[], env?: Configuration['env']): Configuration => ({ command: 'uvx', args, env })

/**
 * Two entries are written out because no helper fits. For GitHub, '-i' keeps standard input open,
 * through which the server is spoken to, and '-e' with a bare name copies that variable from
 * Docker's own environment into the container, so the name in args and the one in env must stay
 * equal. For Python, Deno may use the network but read and write only node_modules; these flags
 * must precede the module, and 'stdio' after it goes to the server. Paddle and Square are preset
 * to their sandboxes, so real data needs a changed setting.
 */
export const MCP_ENTRIES_OFFICIAL: readonly McpRegistryEntry[] = [
  {
    name: 'brave-search',
    title: 'Brave Search',
    description: 'Searches the web, news and places with the search engine of Brave.',
    icon: 'brave',
    homepage: 'https://www.npmjs.com/package/@modelcontextprotocol/server-brave-search',
    configuration: npx(['@modelcontextprotocol/server-brave-search'], { BRAVE_API_KEY: KEY }),
  },
  {
    name: 'chroma',
    title: 'Chroma',
    description: 'Keeps texts in collections of a Chroma database, and finds them by what they mean.',
    homepage: 'https://github.com/chroma-core/chroma-mcp',
    configuration: uvx([
      'chroma-mcp',
      '--client-type',
      'cloud',
      '--tenant',
      'YOUR_TENANT_ID_HERE',
      '--database',
      'YOUR_DATABASE_NAME_HERE',
      '--api-key',
      KEY,
    ]),
  },
  {
    name: 'context-7',
    title: 'Context 7',
    description: 'Looks up the current documentation of programming libraries, with examples.',
    homepage: 'https://github.com/upstash/context7',
    configuration: npx(['@upstash/context7-mcp']),
  },
  {
    name: 'git',
    title: 'Git',
    description: 'Reads and searches Git repositories on this computer, and makes commits and branches in them.',
    icon: 'git',
    homepage: 'https://github.com/modelcontextprotocol/servers/tree/main/src/git',
    configuration: uvx(['mcp-server-git']),
  },
  {
    name: 'github',
    title: 'GitHub',
    description: 'Works with repositories, issues and pull requests on GitHub. Runs in a container.',
    icon: 'github',
    homepage: 'https://github.com/github/github-mcp-server',
    configuration: {
      command: 'docker',
      args: ['run', '-i', '--rm', '-e', 'GITHUB_PERSONAL_ACCESS_TOKEN', 'ghcr.io/github/github-mcp-server'],
      env: { GITHUB_PERSONAL_ACCESS_TOKEN: '<YOUR_TOKEN>' },
    },
  },
  {
    name: 'gitlab',
    title: 'GitLab',
    description: 'Works with projects, files, issues and merge requests on GitLab.',
    icon: 'gitlab',
    homepage: 'https://www.npmjs.com/package/@modelcontextprotocol/server-gitlab',
    configuration: npx(['@modelcontextprotocol/server-gitlab'], {
      GITLAB_PERSONAL_ACCESS_TOKEN: '<YOUR_TOKEN>',
      GITLAB_API_URL: 'https://gitlab.com/api/v4',
    }),
  },
  {
    name: 'e2b',
    title: 'E2B Code Interpreter',
    description: 'Runs code in a separate machine in the cloud.',
    homepage: 'https://github.com/e2b-dev/mcp-server',
    configuration: npx([UNKNOWN_PACKAGE], { E2B_API_KEY: KEY }),
  },
  {
    name: 'exa',
    title: 'Exa',
    description: 'Searches the web by meaning, and reads the pages that it finds.',
    icon: 'exa',
    homepage: 'https://github.com/exa-labs/exa-mcp-server',
    configuration: npx(['exa-mcp-server'], { EXA_API_KEY: KEY }),
  },
  {
    name: 'google-drive',
    title: 'Google Drive',
    description: 'Finds and reads files in Google Drive.',
    icon: 'google-drive',
    homepage: 'https://www.npmjs.com/package/@modelcontextprotocol/server-gdrive',
    configuration: npx(['@modelcontextprotocol/server-gdrive']),
  },
  {
    name: 'jetbrains',
    title: 'JetBrains',
    description: 'Works in the project that is open in an editor of JetBrains.',
    homepage: 'https://github.com/JetBrains/mcp-jetbrains',
    configuration: npx([UNKNOWN_PACKAGE]),
  },
  {
    name: 'heroku',
    title: 'Heroku',
    description: 'Looks after apps, add-ons and databases on Heroku.',
    homepage: 'https://github.com/heroku/heroku-mcp-server',
    configuration: npx(['@heroku/mcp-server'], { HEROKU_API_KEY: KEY }),
  },
  {
    name: 'filesystem',
    title: 'Filesystem',
    description: 'Reads and writes files in the folders that you name.',
    homepage: 'https://github.com/modelcontextprotocol/servers/tree/main/src/filesystem',
    configuration: npx(['@modelcontextprotocol/server-filesystem', 'YOUR_ALLOWED_PATH_HERE']),
  },
  {
    name: 'paddle',
    title: 'Paddle',
    description: 'Works with products, prices, customers and subscriptions in Paddle Billing.',
    homepage: 'https://github.com/PaddleHQ/paddle-mcp-server',
    configuration: npx(['@paddle/paddle-mcp', `--api-key=${KEY}`, '--environment=sandbox']),
  },
  {
    name: 'perplexity',
    title: 'Perplexity',
    description: 'Asks Perplexity, which searches the web and answers with its sources.',
    icon: 'perplexity',
    homepage: 'https://github.com/perplexityai/modelcontextprotocol',
    configuration: npx(['@perplexity-ai/mcp-server'], { PERPLEXITY_API_KEY: KEY }),
  },
  {
    name: 'sentry',
    title: 'Sentry',
    description: 'Reads errors and their circumstances from Sentry. You sign in with your browser.',
    icon: 'sentry',
    homepage: 'https://github.com/getsentry/sentry-mcp',
    configuration: npx(['mcp-remote', 'https://mcp.sentry.dev/mcp']),
  },
  {
    name: 'slack',
    title: 'Slack',
    description: 'Reads channels in Slack and writes there.',
    icon: 'slack',
    homepage: 'https://www.npmjs.com/package/@modelcontextprotocol/server-slack',
    configuration: npx(['@modelcontextprotocol/server-slack'], {
      SLACK_BOT_TOKEN: 'YOUR_BOT_TOKEN_HERE',
      SLACK_TEAM_ID: 'YOUR_TEAM_ID_HERE',
    }),
  },
  {
    name: 'square',
    title: 'Square',
    description: 'Works with payments, orders, customers and goods in Square.',
    homepage: 'https://www.npmjs.com/package/square-mcp-server',
    configuration: npx(['square-mcp-server', 'start'], { ACCESS_TOKEN: TOKEN, SANDBOX: 'true' }),
  },
  {
    name: 'stripe',
    title: 'Stripe',
    description: 'Works with customers, products, invoices and payments in Stripe.',
    icon: 'stripe',
    homepage: 'https://github.com/stripe/ai',
    configuration: npx(['@stripe/mcp', '--api-key=YOUR_STRIPE_SECRET_KEY_HERE']),
  },
  {
    name: 'supabase',
    title: 'Supabase',
    description: 'Looks after projects, tables and settings in Supabase.',
    icon: 'supabase',
    homepage: 'https://github.com/supabase/mcp',
    configuration: npx(['@supabase/mcp-server-supabase', '--access-token', TOKEN]),
  },
  {
    name: 'tavily',
    title: 'Tavily',
    description: 'Searches the web and reads pages, for models.',
    icon: 'tavily',
    homepage: 'https://github.com/tavily-ai/tavily-mcp',
    configuration: npx(['tavily-mcp'], { TAVILY_API_KEY: KEY }),
  },
  {
    name: 'xero',
    title: 'Xero',
    description: 'Works with contacts, invoices and accounts in Xero.',
    homepage: 'https://github.com/XeroAPI/xero-mcp-server',
    configuration: npx(['@xeroapi/xero-mcp-server'], {
      XERO_CLIENT_ID: 'YOUR_CLIENT_ID_HERE',
      XERO_CLIENT_SECRET: 'YOUR_CLIENT_SECRET_HERE',
    }),
  },
  {
    name: 'firecrawl',
    title: 'Firecrawl',
    description: 'Reads web pages and whole sites, and searches the web.',
    homepage: 'https://github.com/firecrawl/firecrawl-mcp-server',
    configuration: npx(['firecrawl-mcp'], { FIRECRAWL_API_KEY: KEY }),
  },
  {
    name: 'playwright',
    title: 'Playwright',
    description: 'Opens web pages in a browser, clicks and types there, and reads what they show.',
    homepage: 'https://github.com/microsoft/playwright-mcp',
    configuration: npx(['@playwright/mcp']),
  },
  {
    name: 'notion',
    title: 'Notion',
    description: 'Finds, reads and writes pages and databases in Notion.',
    icon: 'notion',
    homepage: 'https://github.com/makenotion/notion-mcp-server',
    configuration: npx(['@notionhq/notion-mcp-server'], {
      OPENAPI_MCP_HEADERS: JSON.stringify({ Authorization: `Bearer ${TOKEN}`, 'Notion-Version': '2022-06-28' }),
    }),
  },
  {
    name: 'pydantic-run-python',
    title: 'Pydantic Run Python',
    description: 'Runs Python code apart from this computer’s own files.',
    icon: 'pydantic',
    homepage: 'https://github.com/pydantic/mcp-run-python',
    configuration: {
      command: 'deno',
      args: [
        'run',
        '-N',
        '-R=node_modules',
        '-W=node_modules',
        '--node-modules-dir=auto',
        'jsr:@pydantic/mcp-run-python',
        'stdio',
      ],
    },
  },
  {
    name: 'pydantic-logfire',
    title: 'Pydantic Logfire',
    description:
      'Reads traces, errors and measurements that your programs have sent to Logfire.\n\nIt needs a read token of the project.',
    icon: 'pydantic',
    homepage: 'https://github.com/pydantic/logfire-mcp',
    configuration: uvx(['logfire-mcp', `--read-token=${TOKEN}`]),
  },
  {
    name: 'polar',
    title: 'Polar',
    description: 'Works with products, orders and customers in Polar.',
    homepage: 'https://github.com/polarsource/polar',
    configuration: npx([UNKNOWN_PACKAGE]),
  },
  {
    name: 'elevenlabs',
    title: 'ElevenLabs',
    description: 'Speaks texts in many voices, and writes down what is spoken.',
    icon: 'elevenlabs',
    homepage: 'https://github.com/elevenlabs/elevenlabs-mcp',
    configuration: uvx(['elevenlabs-mcp'], { ELEVENLABS_API_KEY: KEY }),
  },
]

export const MCP_ENTRIES_COMMUNITY: readonly McpRegistryEntry[] = [
  {
    name: 'talk-to-figma',
    title: 'Talk to Figma',
    description: 'Reads and changes designs in Figma, by way of a plugin there.',
    icon: 'figma',
    homepage: 'https://www.npmjs.com/package/cursor-talk-to-figma-mcp',
    configuration: { command: 'bunx', args: ['cursor-talk-to-figma-mcp@latest'] },
  },
  {
    name: 'airbnb',
    title: 'Airbnb',
    description: 'Finds places to stay on Airbnb, with their details.',
    icon: 'airbnb',
    homepage: 'https://github.com/openbnb-org/mcp-server-airbnb',
    configuration: npx(['@openbnb/mcp-server-airbnb', '--ignore-robots-txt']),
  },
  {
    name: 'airtable',
    title: 'Airtable',
    description: 'Reads and writes the tables of Airtable.',
    icon: 'airtable',
    homepage: 'https://github.com/domdomegg/airtable-mcp-server',
    configuration: npx(['airtable-mcp-server'], { AIRTABLE_API_KEY: KEY }),
  },
  {
    name: 'apple-script',
    title: 'Apple Script',
    description: 'Controls programs on a Mac with AppleScript and JavaScript.',
    icon: 'apple',
    homepage: 'https://github.com/steipete/macos-automator-mcp',
    configuration: npx(['@steipete/macos-automator-mcp']),
  },
  {
    name: 'basic-memory',
    title: 'Basic Memory',
    description: 'Keeps notes as Markdown files on this computer, joined by links.',
    homepage: 'https://github.com/basicmachines-co/basic-memory',
    configuration: uvx(['basic-memory', 'mcp']),
  },
  {
    name: 'big-query',
    title: 'BigQuery',
    description: 'Looks at the tables of a BigQuery project and asks them.',
    icon: 'big-query',
    homepage: 'https://github.com/LucasHild/mcp-server-bigquery',
    configuration: uvx([
      'mcp-server-bigquery',
      '--project',
      'YOUR_PROJECT_ID_HERE',
      '--location',
      'YOUR_LOCATION_HERE',
    ]),
  },
  {
    name: 'clickup',
    title: 'ClickUp',
    description: 'Works with tasks, lists and documents in ClickUp.',
    homepage: 'https://github.com/taazkareem/clickup-mcp-server',
    configuration: npx([UNKNOWN_PACKAGE], { CLICKUP_API_KEY: KEY, CLICKUP_TEAM_ID: 'YOUR_TEAM_ID_HERE' }),
  },
  {
    name: 'discord',
    title: 'Discord',
    description: 'Reads and writes messages on Discord, and looks after channels there.',
    icon: 'discord',
    homepage: 'https://github.com/barryyip0625/mcp-discord',
    configuration: npx(['mcp-discord'], { DISCORD_TOKEN: TOKEN }),
  },
  {
    name: 'firebase',
    title: 'Firebase',
    description: 'Works with the documents, files and users of a Firebase project.',
    icon: 'firebase',
    homepage: 'https://github.com/gannonh/firebase-mcp',
    configuration: npx(['@gannonh/firebase-mcp'], {
      SERVICE_ACCOUNT_KEY_PATH: 'YOUR_KEY_FILE_PATH_HERE',
      FIREBASE_STORAGE_BUCKET: 'YOUR_BUCKET_HERE',
    }),
  },
  {
    name: 'ghost',
    title: 'Ghost',
    description: 'Writes and changes posts of a blog that runs on Ghost.',
    homepage: 'https://github.com/mtane0412/ghost-mcp-server',
    configuration: npx([UNKNOWN_PACKAGE], { GHOST_URL: 'YOUR_SITE_HERE', GHOST_ADMIN_API_KEY: KEY }),
  },
  {
    name: 'iterm',
    title: 'iTerm',
    description: 'Runs commands in the terminal window that is open in iTerm.',
    homepage: 'https://github.com/rishabkoul/iTerm-MCP-Server',
    configuration: npx([UNKNOWN_PACKAGE]),
  },
  {
    name: 'lightdash',
    title: 'Lightdash',
    description: 'Reads projects, spaces and charts in Lightdash.',
    homepage: 'https://github.com/syucream/lightdash-mcp-server',
    configuration: npx([UNKNOWN_PACKAGE], { LIGHTDASH_API_KEY: KEY, LIGHTDASH_API_URL: 'YOUR_SITE_HERE' }),
  },
  {
    name: 'monday',
    title: 'Monday',
    description: 'Works with boards, items and updates in monday.com.',
    icon: 'monday',
    homepage: 'https://github.com/sakce/mcp-server-monday',
    configuration: uvx(['mcp-server-monday'], {
      MONDAY_API_KEY: KEY,
      MONDAY_WORKSPACE_NAME: 'YOUR_WORKSPACE_HERE',
    }),
  },
]
