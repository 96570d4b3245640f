// What the tools of one chat must not reach of the others: their rooms, the files that they keep, what their commands printed.
import { relative, sep } from 'node:path'
import { AccessDenied, ProgramSecrets } from '../../documents/files/program-secrets'
import { findCredentials, isCredential } from './credentials'
import { getSandboxFolders } from './sandbox-folders'
import { isInside, safeRealpathSync } from './write-grants'

/** With what is closed to all of them: the program's own data. Without an id only that, and the rooms of every chat. */
export const createChatSecrets = (userData: string, sessionId: string | undefined) =>
  new ProgramSecrets(userData, place => {
    if (belongsToOtherChat(userData, place, sessionId)) throw new AccessDenied()
  })

/** For whatever hands a model what it reads: keys and passwords of the user are closed too. */
export const createReadingSecrets = (userData: string, sessionId: string | undefined, chosen: readonly string[] = []) =>
  new ProgramSecrets(userData, async place => {
    if (belongsToOtherChat(userData, place, sessionId)) throw new AccessDenied()
    if (!isOwn(userData, place) && (await isCredential(place, chosen))) throw new AccessDenied(CREDENTIAL)
    if (/^\/proc(\/\d+(\/|$)|$)/.test(place)) throw new AccessDenied(PROCESS)
  })

const ADVICE = 'No file tool reads it; a command outside the sandbox does, once the user has allowed it.'
const CREDENTIAL = `here programs keep the user’s keys and private data. ${ADVICE}`
const PROCESS = `this tells what programs hold in their memory, keys included. ${ADVICE}`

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

/** Folders and files that a search must leave out, as it looks at everything below the one where it begins. */
export async function listClosedPlaces(userData: string, chosen: readonly string[] = []): Promise<string[]> {
  const { rooms, captures } = listFolders(userData)
  return [safeRealpathSync(userData), ...rooms, captures, ...(await findCredentials(chosen)).closed, '/proc']
}

/** The program's own folders often lie among those of others, and are judged by what lies in them. */
function isOwn(userData: string, place: string): boolean {
  return [safeRealpathSync(userData), ...listFolders(userData).rooms].some(folder => isInside(folder, place))
}

function listFolders(userData: string) {
  const { temporary, artifacts, captures } = getSandboxFolders(userData)
  return { rooms: [temporary, artifacts].map(safeRealpathSync), captures: safeRealpathSync(captures) }
}
