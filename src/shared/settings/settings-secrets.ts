// Which parts of the settings are secret. The settings file has them encrypted, and a backup is without them.

/** Entries of the settings file that hold nothing secret, "settings" only in some places. Any other is encrypted whole. */
export const PLAIN_KEYS: ReadonlySet<string> = new Set([
  'configs',
  'configVersion',
  'windowState',
  'lastShownAboutDialogVersion',
  'settings',
])

type Content = Record<string, unknown>

const EACH = '*'
const PROVIDER_SECRETS = ['apiKey', 'accessKey', 'secretKey', 'sessionToken', 'oauth']

/** Where older versions had the keys of providers. The migration moves them. */
export const OLDER_KEY_FIELDS = [
  'openaiKey',
  'claudeApiKey',
  'geminiAPIKey',
  'deepseekAPIKey',
  'siliconCloudKey',
  'azureApikey',
  'xAIKey',
  'perplexityApiKey',
  'groqAPIKey',
  'chatglmApiKey',
] as const

/** A record that is not valid without its secret counts as a whole, so that it is absent when it can't be opened. */
export const SETTINGS_SECRETS: readonly (readonly string[])[] = [
  ...PROVIDER_SECRETS.map(name => ['providers', EACH, name]),
  ...PROVIDER_SECRETS.map(name => ['customProviders', EACH, 'defaultSettings', name]),
  ['serviceKey'],
  ['proxy'],
  ['extension', 'webSearch', 'tavilyApiKey'],
  ['extension', 'webSearch', 'bochaApiKey'],
  ['extension', 'webSearch', 'queritApiKey'],
  ['extension', 'documentParser', 'mineru'],
  ...['args', 'url', 'env', 'headers'].map(name => ['mcp', 'servers', EACH, 'transport', name]),
  ['mcp', 'oauth'],
  ['loftwellPublishKey'],
  ...OLDER_KEY_FIELDS.map(name => [name]),
  ['customProviders', EACH, 'key'],
]

/**
 * Gets a secret, or undefined where one is missing, with its place: "/providers/openai/apiKey", an entry of a list by its
 * id. Undefined takes the secret out.
 */
export type ChangeSecret = (value: unknown, place: string) => unknown

/** A copy; what holds no secret is shared with it. */
export function changeSettingsSecrets(settings: unknown, change: ChangeSecret): unknown {
  return SETTINGS_SECRETS.reduce((value, path) => changeAt(value, path, '', change), settings)
}

function changeAt(parent: unknown, [name, ...rest]: readonly string[], place: string, change: ChangeSecret): unknown {
  if (typeof parent !== 'object' || parent === null || name === undefined) return parent
  if (Array.isArray(parent)) {
    if (name !== EACH) return parent
    return parent.map((entry, index) => changeAt(entry, rest, `${place}/${entry?.id ?? index}`, change))
  }
  const record: Content = { ...parent }
  for (const key of name === EACH ? Object.keys(record) : [name]) {
    const inside = `${place}/${key}`
    const value = rest.length ? changeAt(record[key], rest, inside, change) : change(record[key], inside)
    if (value === undefined) delete record[key]
    else record[key] = value
  }
  return record
}
