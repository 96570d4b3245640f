// How the secrets of the settings file are written and read.
import { changeLogins } from '../../shared/settings/address-logins'
import { type ChangeSecret, changeSettingsSecrets, PLAIN_KEYS } from '../../shared/settings/settings-secrets'
import { isSealed, type SecretBox } from './secret-box'

type Content = Record<string, unknown>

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
    return changeLoginsOfSettings(content, login => this.box.open(login) ?? login)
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
    return changeLoginsOfSettings(file, login => (isSealed(login) ? login : this.box.seal(login)))
  }
}

/** Whether a file still holds a secret in clear text, as earlier versions wrote it. */
export function hasPlainSecret(file: Content): boolean {
  let found = false
  changeSecrets(file, value => {
    if (!isEmpty(value) && !isSealed(value)) found = true
    return value
  })
  changeLoginsOfSettings(file, login => {
    if (!isSealed(login)) found = true
    return login
  })
  return found
}

/** Empty texts and lists are also what the page makes of a secret that it could not read. */
const isEmpty = (value: unknown) =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0)

/** What stands around them stays readable, and so does the address whose login can't be opened. */
const changeLoginsOfSettings = (content: Content, change: (login: string) => string): Content =>
  'settings' in content ? { ...content, settings: changeLogins(content.settings, change) } : content

/** The place of a whole entry is "". */
function changeSecrets(content: Content, change: ChangeSecret): Content {
  const entries = Object.entries(content).map(([key, value]) => [key, PLAIN_KEYS.has(key) ? value : change(value, '')])
  const changed: Content = Object.fromEntries(entries)
  if ('settings' in changed) {
    changed.settings = changeSettingsSecrets(changed.settings, change)
  }
  return changed
}
