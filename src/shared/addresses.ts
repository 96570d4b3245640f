// Every address outside this machine that the program itself names, and the environment variable that moves it. Only the
// pages of providers stand with their descriptions: people open them, the program never asks there.
// New ones get a row here and are read as `addresses.NAME`.

interface Address {
  readonly variable: string
  readonly standard: string
}

const ADDRESSES = {
  /** The API of Orvenna's model service, and the firm's site with its sign-in page. */
  orvennaOrigin: { variable: 'PARLANE_ORVENNA_ORIGIN', standard: 'https://api.orvenna.example' },
  orvennaSite: { variable: 'PARLANE_ORVENNA_SITE', standard: 'https://orvenna.example' },

  /** The hosted service of Parlane's maker: its API with two alternates, and the web site with the account pages. */
  apiOrigin: { variable: 'PARLANE_API_ORIGIN', standard: 'https://api.parlane.example' },
  alternateApiOrigin: { variable: 'PARLANE_ALTERNATE_API_ORIGIN', standard: 'https://api-2.parlane.example' },
  lastApiOrigin: { variable: 'PARLANE_LAST_API_ORIGIN', standard: 'https://api-3.parlane.example' },
  siteOrigin: { variable: 'PARLANE_SITE_ORIGIN', standard: 'https://parlane.example' },
  /** Fetches a web page and answers its title and text. */
  linkFetchOrigin: { variable: 'PARLANE_LINK_FETCH_ORIGIN', standard: 'https://pages.parlane.example' },
  /** Passes requests on to services that refuse those of a page. */
  requestProxyOrigin: { variable: 'PARLANE_REQUEST_PROXY_ORIGIN', standard: 'https://proxy.parlane.example' },
  /** The MCP servers that the hosted service runs, each below this address. */
  mcpGateway: { variable: 'PARLANE_MCP_GATEWAY', standard: 'https://mcp.parlane.example' },
  /** Draws HTML that it receives by message, in place of the program's own page for that. */
  previewPage: { variable: 'PARLANE_PREVIEW_PAGE', standard: '' },
  supportEmail: { variable: 'PARLANE_SUPPORT_EMAIL', standard: 'support@parlane.example' },

  /** Publishes pages. */
  loftwellApiOrigin: { variable: 'PARLANE_LOFTWELL_API_ORIGIN', standard: 'https://api.loftwell.example' },
  loftwellSite: { variable: 'PARLANE_LOFTWELL_SITE', standard: 'https://loftwell.example' },

  /** GitHub, from which skills are installed: its listings, its files, and the site whose addresses people copy. */
  githubApiOrigin: { variable: 'PARLANE_GITHUB_API_ORIGIN', standard: 'https://api.github.com' },
  githubRawOrigin: { variable: 'PARLANE_GITHUB_RAW_ORIGIN', standard: 'https://raw.githubusercontent.com' },
  githubSite: { variable: 'PARLANE_GITHUB_SITE', standard: 'https://github.com' },
  /** Knows which repositories on GitHub hold skills. */
  skillsMarketplaceOrigin: { variable: 'PARLANE_SKILLS_MARKETPLACE_ORIGIN', standard: 'https://skills.example' },

  /** The data-source address of the crash-report service. Without one no reports are sent. */
  crashReports: { variable: 'PARLANE_CRASH_REPORTS', standard: '' },
  /** Collects usage events; the main process adds measurement id and secret. */
  analyticsOrigin: { variable: 'PARLANE_ANALYTICS_ORIGIN', standard: 'https://www.google-analytics.com' },
  /** Counts which screens and functions are used, under the name of a site. Without both nothing is counted. */
  statisticsOrigin: { variable: 'PARLANE_STATISTICS_ORIGIN', standard: '' },
  statisticsSite: { variable: 'PARLANE_STATISTICS_SITE', standard: '' },

  /** Providers whose published hosts people type in several forms; bare resource names belong to the last one. */
  openaiApiOrigin: { variable: 'PARLANE_OPENAI_API_ORIGIN', standard: 'https://api.openai.com' },
  anthropicApiOrigin: { variable: 'PARLANE_ANTHROPIC_API_ORIGIN', standard: 'https://api.anthropic.com' },
  openrouterOrigin: { variable: 'PARLANE_OPENROUTER_ORIGIN', standard: 'https://openrouter.ai' },
  xaiApiOrigin: { variable: 'PARLANE_XAI_API_ORIGIN', standard: 'https://api.x.ai' },
  geminiApiOrigin: {
    variable: 'PARLANE_GEMINI_API_ORIGIN',
    standard: 'https://generativelanguage.googleapis.com',
  },
  azureOpenaiDomain: { variable: 'PARLANE_AZURE_OPENAI_DOMAIN', standard: 'openai.azure.com' },
  awsDomain: { variable: 'PARLANE_AWS_DOMAIN', standard: 'amazonaws.com' },

  /** Publishes what is known of the models of all providers. */
  modelCatalogueOrigin: { variable: 'PARLANE_MODEL_CATALOGUE_ORIGIN', standard: 'https://models.dev' },

  /** The APIs of the other providers. */
  deepseekApiOrigin: { variable: 'PARLANE_DEEPSEEK_API_ORIGIN', standard: 'https://api.deepseek.com' },
  qwenApiOrigin: { variable: 'PARLANE_QWEN_API_ORIGIN', standard: 'https://dashscope.aliyuncs.com' },
  qwenPortalApiOrigin: { variable: 'PARLANE_QWEN_PORTAL_API_ORIGIN', standard: 'https://portal.qwen.ai' },
  minimaxApiOrigin: { variable: 'PARLANE_MINIMAX_API_ORIGIN', standard: 'https://api.minimax.io' },
  minimaxCnApiOrigin: { variable: 'PARLANE_MINIMAX_CN_API_ORIGIN', standard: 'https://api.minimaxi.com' },
  moonshotApiOrigin: { variable: 'PARLANE_MOONSHOT_API_ORIGIN', standard: 'https://api.moonshot.ai' },
  moonshotCnApiOrigin: { variable: 'PARLANE_MOONSHOT_CN_API_ORIGIN', standard: 'https://api.moonshot.cn' },
  siliconflowApiOrigin: { variable: 'PARLANE_SILICONFLOW_API_ORIGIN', standard: 'https://api.siliconflow.cn' },
  groqApiOrigin: { variable: 'PARLANE_GROQ_API_ORIGIN', standard: 'https://api.groq.com' },
  mistralApiOrigin: { variable: 'PARLANE_MISTRAL_API_ORIGIN', standard: 'https://api.mistral.ai' },
  perplexityApiOrigin: { variable: 'PARLANE_PERPLEXITY_API_ORIGIN', standard: 'https://api.perplexity.ai' },
  volcengineApiOrigin: { variable: 'PARLANE_VOLCENGINE_API_ORIGIN', standard: 'https://ark.cn-beijing.volces.com' },
  zhipuApiOrigin: { variable: 'PARLANE_ZHIPU_API_ORIGIN', standard: 'https://open.bigmodel.cn' },
  copilotApiOrigin: { variable: 'PARLANE_COPILOT_API_ORIGIN', standard: 'https://api.githubcopilot.com' },
  opencodeOrigin: { variable: 'PARLANE_OPENCODE_ORIGIN', standard: 'https://opencode.ai' },
  vercelAIGatewayOrigin: { variable: 'PARLANE_VERCEL_AI_GATEWAY_ORIGIN', standard: 'https://ai-gateway.vercel.sh' },
  hunyuanApiOrigin: { variable: 'PARLANE_HUNYUAN_API_ORIGIN', standard: 'https://api.hunyuan.cloud.tencent.com' },
  mimoApiOrigin: { variable: 'PARLANE_MIMO_API_ORIGIN', standard: 'https://api.xiaomimimo.com' },
  longcatApiOrigin: { variable: 'PARLANE_LONGCAT_API_ORIGIN', standard: 'https://api.longcat.chat' },

  /**
   * Sign-ins that take the place of a key. Each provider must have given this program an id of its own; without one its
   * sign-in is not offered.
   */
  claudeClientId: { variable: 'PARLANE_CLAUDE_CLIENT_ID', standard: '' },
  openaiClientId: { variable: 'PARLANE_OPENAI_CLIENT_ID', standard: '' },
  copilotClientId: { variable: 'PARLANE_COPILOT_CLIENT_ID', standard: '' },
  minimaxClientId: { variable: 'PARLANE_MINIMAX_CLIENT_ID', standard: '' },
  qwenClientId: { variable: 'PARLANE_QWEN_CLIENT_ID', standard: '' },
  /** What Claude's sign-in wants to find in each request beside the id: names of tried-out abilities, and a first sentence. */
  claudeSignInAbilities: {
    variable: 'PARLANE_CLAUDE_SIGN_IN_ABILITIES',
    standard: 'claude-code-20250219,oauth-2025-04-20',
  },
  claudeSignInSentence: { variable: 'PARLANE_CLAUDE_SIGN_IN_SENTENCE', standard: '' },
  claudeSignInSite: { variable: 'PARLANE_CLAUDE_SIGN_IN_SITE', standard: 'https://claude.ai' },
  claudeConsole: { variable: 'PARLANE_CLAUDE_CONSOLE', standard: 'https://console.anthropic.com' },
  openaiSignInSite: { variable: 'PARLANE_OPENAI_SIGN_IN_SITE', standard: 'https://auth.openai.com' },
  qwenSignInSite: { variable: 'PARLANE_QWEN_SIGN_IN_SITE', standard: 'https://chat.qwen.ai' },
  /** Answers people who have signed in to OpenAI with a subscription. */
  codexOrigin: { variable: 'PARLANE_CODEX_ORIGIN', standard: 'https://chatgpt.com' },

  /** Search services. BoCha has two addresses. */
  bingOrigin: { variable: 'PARLANE_BING_ORIGIN', standard: 'https://www.bing.com' },
  tavilyOrigin: { variable: 'PARLANE_TAVILY_ORIGIN', standard: 'https://api.tavily.com' },
  bochaOrigin: { variable: 'PARLANE_BOCHA_ORIGIN', standard: 'https://api.bochaai.com' },
  alternateBochaOrigin: { variable: 'PARLANE_ALTERNATE_BOCHA_ORIGIN', standard: 'https://api.bocha.cn' },
  queritOrigin: { variable: 'PARLANE_QUERIT_ORIGIN', standard: 'https://api.querit.ai' },
  /** Where people get their keys for them. */
  tavilyKeyPage: { variable: 'PARLANE_TAVILY_KEY_PAGE', standard: 'https://app.tavily.com/home' },
  bochaKeyPage: { variable: 'PARLANE_BOCHA_KEY_PAGE', standard: 'https://open.bochaai.com' },
  queritKeyPage: { variable: 'PARLANE_QUERIT_KEY_PAGE', standard: 'https://www.querit.ai' },
  /** What an instance of SearXNG may be called; a new one answers here. */
  searxngExample: { variable: 'PARLANE_SEARXNG_EXAMPLE', standard: 'http://localhost:8080' },

  /** Two services that translate what no catalogue holds. The second gives a key to everybody who asks, at an address of its own. */
  googleTranslateOrigin: {
    variable: 'PARLANE_GOOGLE_TRANSLATE_ORIGIN',
    standard: 'https://translate.googleapis.com',
  },
  microsoftTranslateOrigin: {
    variable: 'PARLANE_MICROSOFT_TRANSLATE_ORIGIN',
    standard: 'https://api-edge.cognitive.microsofttranslator.com',
  },
  microsoftTranslateKeyOrigin: {
    variable: 'PARLANE_MICROSOFT_TRANSLATE_KEY_ORIGIN',
    standard: 'https://edge.microsoft.com',
  },

  /** MinerU reads difficult documents; people get its tokens on the second page. */
  mineruApi: { variable: 'PARLANE_MINERU_API', standard: 'https://mineru.net/api/v4' },
  mineruTokenPage: { variable: 'PARLANE_MINERU_TOKEN_PAGE', standard: 'https://mineru.net/apiManage/token' },

  /** What gives a Windows device a Bash. */
  gitForWindowsPage: { variable: 'PARLANE_GIT_FOR_WINDOWS_PAGE', standard: 'https://git-scm.com/download/win' },
  wslGuide: { variable: 'PARLANE_WSL_GUIDE', standard: 'https://learn.microsoft.com/windows/wsl/install' },
} satisfies Record<string, Address>

export type Addresses = Readonly<Record<keyof typeof ADDRESSES, string>>

declare global {
  /** A page has no environment: the main process hands it the table in a script that runs before the bundle. */
  var parlaneAddresses: Addresses | undefined
}

/** The table as the environment has it. Addresses end without a slash, so that a path can follow. */
export function readAddresses(environment: Readonly<Record<string, string | undefined>>): Addresses {
  const read = ({ variable, standard }: Address) => (environment[variable] || standard).replace(/\/+$/, '')
  return Object.fromEntries(Object.entries(ADDRESSES).map(([name, address]) => [name, read(address)])) as Addresses
}

export const addresses: Addresses = globalThis.parlaneAddresses ?? readAddresses(processEnvironment())

function processEnvironment() {
  const { process } = globalThis as { process?: { env?: Record<string, string | undefined> } }
  return process?.env ?? {}
}
