// Which parts of the settings file are secret, and how they are written and read.
import { isSealed, type SecretBox } from './secret-box'

type Content = Record<string, unknown>

/** These keys hold nothing secret, "settings" only at the paths below. Any other key is encrypted whole. */
const PLAIN_KEYS = new Set(['configs', 'configVersion', 'windowState', 'lastShownAboutDialogVersion', 'settings'])

const EACH = '*'
const PROVIDER_SECRETS = ['apiKey', 'accessKey', 'secretKey', 'sessionToken', 'oauth']

/** A record that is not valid without its secret is encrypted whole, so that it is absent when it can't be opened. */
const SETTINGS_SECRETS = [
  ...PROVIDER_SECRETS.map(name => ['providers', EACH, name]),
  ...PROVIDER_SECRETS.map(name => ['customProviders', EACH, 'defaultSettings', name]),
  ['serviceKey'],
  ['extension', 'webSearch', 'tavilyApiKey'],
  ['extension', 'webSearch', 'bochaApiKey'],
  ['extension', 'webSearch', 'queritApiKey'],
  ['extension', 'documentParser', 'mineru'],
  ...['args', 'url', 'env', 'headers'].map(name => ['mcp', 'servers', EACH, 'transport', name]),
  ['mcp', 'oauth'],
  ['loftwellPublishKey'],
]

/** Encrypts the secrets of the settings file and opens them again. */
export class SecretFields {
  /** Secrets inside the settings that could not be opened, by their place. They stay in the file until a new value comes. */
  private unopened = new Map<string, string>()

  constructor(private readonly box: SecretBox) {}

  /** An entry that was encrypted whole and can't be opened stays as it is. */
  open(file: Content): Content {
    const unopened = new Map<string, string>()
    const content = changeSecrets(file, (value, place) => {
      if (!isSealed(value)) return value
      const text = this.box.open(value)
      if (text !== null) return JSON.parse(text)
      if (!place) return value
      unopened.set(place, value)
      return undefined
    })
    this.unopened = unopened
    return content
  }

  seal(content: Content): Content {
    const unopened = new Map<string, string>()
    const file = changeSecrets(content, (value, place) => {
      if (isSealed(value)) return value
      if (!isEmpty(value)) return this.box.seal(JSON.stringify(value))
      const sealed = this.unopened.get(place)
      if (sealed) unopened.set(place, sealed)
      return sealed ?? value
    })
    this.unopened = unopened
    return file
  }
}

/** Whether a file still holds a secret in clear text, as earlier versions wrote it. */
export function hasPlainSecret(file: Content): boolean {
  let found = false
  changeSecrets(file, value => {
    if (!isEmpty(value) && !isSealed(value)) found = true
    return value
  })
  return found
}

/** Empty texts and lists are also what the page makes of a secret that it could not read. */
const isEmpty = (value: unknown) =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)

/** Gets a secret, or undefined where one is missing, with its place inside the settings; "" for a whole entry. */
type Change = (value: unknown, place: string) => unknown

function changeSecrets(content: Content, change: Change): Content {
  const entries = Object.entries(content).map(([key, value]) => [key, PLAIN_KEYS.has(key) ? value : change(value, '')])
  const changed: Content = Object.fromEntries(entries)
  if ('settings' in changed) {
    changed.settings = SETTINGS_SECRETS.reduce<unknown>(
      (value, path) => changeAt(value, path, '', change),
      changed.settings,
    )
  }
  return changed
}

function changeAt(parent: unknown, [name, ...rest]: readonly string[], place: string, change: Change): unknown {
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
