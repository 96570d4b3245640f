import { mapValues } from 'es-toolkit'
import { isRecord } from '../records'

/** "https://name:password@example.com", also without the scheme, which the program adds itself. */
const LOGIN = /^(\s*[a-z][a-z\d+.-]*:\/\/)?((?<=:\/\/)[^/?#\s]+|[^/?#@:\s]+:[^/?#\s]+)@/i

/** Any address in the settings may hold one, also that of a setting which comes later. An empty one goes. */
export function changeLogins(value: unknown, change: (login: string) => string): unknown {
  const changeInside = (inside: unknown) => changeLogins(inside, change)
  if (typeof value === 'string') {
    return value.replace(LOGIN, (_, scheme = '', login) => {
      const changed = change(login)
      return scheme + (changed && `${changed}@`)
    })
  }
  if (Array.isArray(value)) return value.map(changeInside)
  return isRecord(value) ? mapValues(value, changeInside) : value
}
