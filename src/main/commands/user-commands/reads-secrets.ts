// A command that only reads may still read the user's keys, and a hostile page could have asked for them. Those that run
// without a question hand a model no more than its file tools do.
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { tokenizeShellWords } from '../../../shared/commands/shell-words'
import { AccessDenied } from '../../files/program-secrets'
import { createReadingSecrets, listClosedPlaces } from '../../sandbox/other-chats'
import { isInside } from '../../sandbox/write-grants'

/** These read what lies in the folders that they are given, or in their own when they are given none. */
const READS_FOLDERS = /^(rg|ag|ack|diff|[ef]?grep) /
const READS_OWN_FOLDER = /^(rg|ag|ack|[ef]?grep( .*)? -(-(dereference-)?recursive|-directories|\w*[rd])) ?/i

export interface ReadingRun {
  /** As `splitReadingLine` gives them. */
  commands: readonly string[]
  folder: string
  userData: string
  sessionId?: string
}

/** Also true where that can't be told. */
export async function readsSecrets({ commands, folder, userData, sessionId }: ReadingRun): Promise<boolean> {
  const secrets = createReadingSecrets(userData, sessionId)
  const closed = listClosedPlaces(userData)
  const holdsSecrets = (place: string) => closed.some(secret => isInside(place, secret))
  for (const command of commands) {
    const words = tokenizeShellWords(withPlainQuotes(command))
    if (!words || (READS_OWN_FOLDER.test(command) && holdsSecrets(folder))) return true
    for (const path of words.slice(1).flatMap(findPaths)) {
      const pattern = path.search(PATTERN)
      const known = pattern < 0 ? path : path.slice(0, path.lastIndexOf('/', pattern) + 1)
      try {
        const place = await secrets.resolve(resolve(folder, known))
        if ((pattern >= 0 || READS_FOLDERS.test(command)) && holdsSecrets(place)) return true
      } catch (error) {
        if (error instanceof AccessDenied) return true // whatever else fails finds nothing to read either
      }
    }
  }
  return false
}

/** What a shell replaces by the names that fit. */
const PATTERN = /[*?[{]/

/** In quotes a pattern is a plain text, as in `grep 'a.*b'`. */
const withPlainQuotes = (command: string) =>
  command.replace(/'[^']*'|"[^"]*"/g, quoted => quoted.replace(new RegExp(PATTERN, 'g'), '_'))

/** What a word may name: as a whole, behind its "=", and behind a letter that it is joined to ("-f/etc/hosts"). */
function findPaths(word: string): string[] {
  const variables: NodeJS.ProcessEnv = { ...process.env, HOME: homedir() }
  const text = word
    .replace(/\$(?:env:)?(\w+)|\$\{(\w+)\}/gi, (_, name, braced) => variables[name ?? braced] ?? '')
    .replace(/(^|=)~(?=[\\/]|$)/, (_, before) => before + homedir())
  return [text, text.replace(/^[^=]*=/, ''), text.replace(/^-\w*/, '')].filter(Boolean)
}
