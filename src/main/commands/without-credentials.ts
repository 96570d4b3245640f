import { isCredentialKey } from '../../shared/crash-reports/sanitize'

/** `https://name:password@host`. Proxies need theirs. */
const ADDRESS_WITH_PASSWORD = /^[a-z][a-z\d+.-]*:\/\/[^\s/:@]*:[^\s/@]+@/i

/**
 * The variables for whatever a model runs without a question. It may have been asked to send them somewhere, and people
 * keep the keys of their services there.
 */
export function withoutCredentials(environment: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const isHarmless = ([name, value = '']: [string, string | undefined]) =>
    name === 'PWD' || (!isCredentialKey(name) && (/_proxy$/i.test(name) || !ADDRESS_WITH_PASSWORD.test(value)))
  return Object.fromEntries(Object.entries(environment).filter(isHarmless))
}
