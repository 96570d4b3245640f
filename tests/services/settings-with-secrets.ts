// Somebody's settings with all that others must not know.

/** Stands in every secret text, and nowhere else. */
export const SECRET = 'c0nf1dent1al'

let count = 0
const secret = () => `${SECRET}-${++count}`
const providerSecrets = () => ({
  apiKey: secret(),
  accessKey: secret(),
  secretKey: secret(),
  sessionToken: secret(),
  oauth: { accessToken: secret(), refreshToken: secret(), extra: { idToken: secret() } },
})

export const settingsWithSecrets = {
  __version: 6,
  languageInited: true,
  language: 'en',
  fontSize: 15,
  serviceKey: secret(),
  providers: {
    openai: { ...providerSecrets(), apiHost: `https://me:${secret()}@models.example.com/v1` },
    bedrock: { ...providerSecrets(), region: 'eu-north-1' },
  },
  customProviders: [
    {
      id: 'mine',
      isCustom: true,
      name: 'Mine',
      type: 'openai',
      defaultSettings: { ...providerSecrets(), apiHost: `me:${secret()}@mine.example.com` },
    },
  ],
  proxy: `socks5://me:${secret()}@127.0.0.1:9`,
  extension: {
    webSearch: {
      provider: 'searxng',
      tavilyApiKey: secret(),
      bochaApiKey: secret(),
      queritApiKey: secret(),
      searxngBaseUrl: `https://me:${secret()}@search.example.com`,
    },
    documentParser: { type: 'local', mineru: { apiToken: secret() } },
  },
  mcp: {
    servers: [
      {
        id: 'program',
        name: 'Program',
        enabled: false,
        transport: {
          type: 'stdio',
          command: 'npx',
          args: ['-y', 'mcp-server-tides', '--port', '8080', '--token', secret(), `--password=${secret()}`],
          env: { TIDES_TOKEN: secret() },
        },
      },
      {
        id: 'address',
        name: 'Address',
        enabled: false,
        transport: {
          type: 'http',
          url: `https://tides.example.com/mcp?key=${secret()}`,
          headers: { Authorization: `Bearer ${secret()}` },
        },
      },
    ],
    enabledBuiltinServers: [],
    oauth: { address: { tokens: { access_token: secret() }, codeVerifier: secret() } },
  },
  loftwellPublishKey: { email: 'me@example.com', key: secret() },
}
