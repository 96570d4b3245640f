import { mapValues } from 'es-toolkit'
import { isRecord } from '../records'

/** "https://name:password@example.com" */
const LOGIN = /^(\s*[a-z][a-z\d+.-]*:\/\/)([^/?#\s]+)@/i
/** The program adds the scheme itself. */
const BARE_LOGIN = /^(\s*)([^/?#@:\s]+:[^/?#\s]+)@/
const hasWords = (text: string) => /\s/.test(text.trim())

/** Any address in the settings may hold one, also that of a setting which comes later. An empty one goes. */
export function changeLogins(value: unknown, change: (login: string) => string): unknown {
  const changeInside = (inside: unknown) => changeLogins(inside, change)
  if (typeof value === 'string') {
    const isBare = !LOGIN.test(value) && !hasWords(value)
    return value.replace(isBare ? BARE_LOGIN : LOGIN, (_, scheme, login) => {
      const changed = change(login)
      return scheme + (changed && `${changed}@`)
    })
  }
  if (Array.isArray(value)) return value.map(changeInside)
  return isRecord(value) ? mapValues(value, changeInside) : value
}
