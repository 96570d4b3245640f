// Where the keys and passwords of the user lie. What a model reads may go anywhere, so no command in its room and no file
// tool reads them, but for a folder in there that people chose for the chat.
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { isInside, safeRealpathSync } from './write-grants'

const CREDENTIALS = ['.ssh', '.gnupg', '.aws', '.config/gh', '.kube', '.npmrc', '.netrc', '.docker', '.config/gcloud']

/** Those that are there, free of links. */
export const listCredentials = (): string[] =>
  CREDENTIALS.map(name => join(homedir(), name))
    .filter(path => existsSync(path))
    .map(safeRealpathSync)

/** The place must be free of links. Where capitals count, one that differs in them only is closed too. */
export function isCredential(place: string, chosen: readonly string[] = []): boolean {
  const closed = listCredentials().find(path => isInside(path.toLowerCase(), place.toLowerCase()))
  return closed !== undefined && !chosen.some(folder => isInside(closed, folder) && isInside(folder, place))
}
