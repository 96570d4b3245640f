import { isCredentialKey } from '../../shared/crash-reports/sanitize'

/** `https://name:password@host`. Proxies need theirs. */
const ADDRESS_WITH_PASSWORD = /^[a-z][a-z\d+.-]*:\/\/[^\s/:@]*:[^\s/@]+@/i

/**
 * The variables for whatever a model runs without a question. It may have been asked to send them somewhere, and people
 * keep the keys of their services there.
 */
export function withoutCredentials(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  return Object.fromEntries(
    Object.entries(environment).filter(([name, value]) => !holdsKey(name, value) || isLikeKey(value)),
  )
}

function holdsKey(name: string, value = ''): boolean {
  if (name === 'PWD') return false
  return isCredentialKey(name) || (!/_proxy$/i.test(name) && ADDRESS_WITH_PASSWORD.test(value))
}

/** `export NAME=value`, and `set -gx NAME value` of fish. What another program tells at each start is no value. */
const SETTINGS = [
  /(?:^|[\s;"'])([a-z_]\w*)=["']?([^\s"'$`]+)/gi,
  /^[^\S\n]*set (?:-\w+ )+([a-z_]\w*) ["']?([^\s"'$`]+)/gim,
]

/** Long, of letters and numbers: a key under a name that nobody expects. */
const isLikeKey = (value = '') => /^\w[\w.-]{19,}$/.test(value) && /\d/.test(value) && /[a-z]/i.test(value)

/** Whether a file that shells read at their start sets such a variable, or did once. */
export const setsCredentials = (script: string): boolean =>
  SETTINGS.some(setting =>
    [...script.matchAll(setting)].some(([, name = '', value]) => holdsKey(name, value) || isLikeKey(value)),
  )
