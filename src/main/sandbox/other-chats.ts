// What the tools of one chat must not reach of the others: their rooms, the files that they keep, what their commands printed.
import { relative, sep } from 'node:path'
import { ProgramSecrets } from '../files/program-secrets'
import { getSandboxFolders } from './sandbox-folders'
import { isInside, safeRealpathSync } from './write-grants'

/** With what is closed to all of them: the program's own data. Without an id only that, and the rooms of every chat. */
export const createChatSecrets = (userData: string, sessionId: string | undefined) =>
  new ProgramSecrets(userData, place => belongsToOtherChat(userData, place, sessionId))

/** The place must be free of links. */
function belongsToOtherChat(userData: string, place: string, sessionId: string | undefined): boolean {
  const { rooms, captures } = listFolders(userData)
  // An output is read by its name, which only its own chat was told.
  if (place === captures) return true
  const root = rooms.find(folder => isInside(folder, place))
  if (root === undefined) return false
  const [owner] = relative(root, place).split(sep)
  return !owner || owner !== sessionId
}

/** Folders that a search must leave out, as it looks at everything below the one where it begins. */
export function listClosedFolders(userData: string): string[] {
  const { rooms, captures } = listFolders(userData)
  return [safeRealpathSync(userData), ...rooms, captures]
}

function listFolders(userData: string) {
  const { temporary, artifacts, captures } = getSandboxFolders(userData)
  return { rooms: [temporary, artifacts].map(safeRealpathSync), captures: safeRealpathSync(captures) }
}
