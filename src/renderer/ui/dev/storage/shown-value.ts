// What of a stored value may be seen and searched: no key, password or sign-in.
import { changeSettingsSecrets, PLAIN_KEYS } from '../../../../shared/settings/settings-secrets'
import { withoutPasswords } from '../../../platform/backup/clean-settings'
import { StorageKey } from '../../../platform/storage/storage-keys'

export const HIDDEN = '(hidden)'

/** Values of the page that hold what people write and do, and no secret. One that is not named here is hidden whole. */
const PLAIN_VALUES: readonly RegExp[] = [
  /^session:/,
  /^(chat|picture)-session-settings$/,
  /^chat-sessions(-list)?$/,
  /^(agent|copilot)-(memories|memory|soul)\b/,
  /_(tokenMap|parserType)$/, // of an attached file
  /^parlane-cli:image-generation-execution:/,
  /^(myCopilots|onboarding|recent-directories|remoteConfig|restore-journal)$/,
  /^parlane-(latest-entries|message-queue-state)$/,
]

export function getShownValue(key: string, value: unknown): unknown {
  if (key === StorageKey.Settings) return withoutPasswords(changeSettingsSecrets(value, hide))
  const name = key.replace(/^before-restore:/, '')
  return PLAIN_KEYS.has(name) || PLAIN_VALUES.some(pattern => pattern.test(name)) ? value : HIDDEN
}

/** Whether there is a secret can be seen. */
const hide = (secret: unknown) => (secret === undefined || secret === null || secret === '' ? secret : HIDDEN)
