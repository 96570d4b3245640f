// A command that only reads may still read the user's keys, and a hostile page could have asked for them. Those that run
// without a question hand a model no more than its file tools do.
import { homedir } from 'node:os'
import { resolve } from 'node:path'
import { tokenizeShellWords } from '../../../shared/commands/shell-words'
import { AccessDenied } from '../../documents/files/program-secrets'
import { createReadingSecrets, listClosedPlaces } from '../sandbox/other-chats'
import { isInside } from '../sandbox/write-grants'

/** These read what lies in the folders that they are given, or in their own when they are given none. */
const READS_FOLDERS = /^(rg|ag|ack|(git )?diff|[ef]?grep) /
const READS_OWN_FOLDER = /^(rg|ag|ack|[ef]?grep( .*)? -(-(rec|de|di)|\w*[rd])) ?/i
/** Their own languages can name files, which no word of the command shows. */
const READS_WHAT_IT_IS_TOLD = /^([xy]q|jq) .*\b(import|include|load)/s
/** What other programs were started with, as in `ps auxe` and `ps -E`. */
const READS_ENVIRONMENTS = /^ps (.*environ|(.* )?(-\w*E|[a-z]*e[a-z]*( |$)))/
/** They print keys of files that no word of the command names, or the variables that a container was started with. */
const PRINTS_KEYS = /^(yarn config (l|get .*(auth|password|token))|kubectl config view|docker (container )?inspect)/i
const PRINTS_ITS_WORDS = /^(echo|printf) /

export interface ReadingRun {
  /** As `splitReadingLine` gives them. */
  commands: readonly string[]
  /** They may be of any program, which takes all that lies in the folders that it is given. */
  areOfAnyProgram?: boolean
  folder: string
  userData: string
  sessionId?: string
}

/** Also true where that can't be told. */
export async function readsSecrets({ commands, areOfAnyProgram, folder, ...chat }: ReadingRun): Promise<boolean> {
  const secrets = createReadingSecrets(chat.userData, chat.sessionId)
  const closed = await listClosedPlaces(chat.userData)
  const holdsSecrets = (place: string) => closed.some(secret => isInside(place, secret))
  for (const command of commands) {
    const words = tokenizeShellWords(markQuoted(command))
    if (!words) return true
    const plain = unmark(words.join(' '))
    if ([READS_WHAT_IT_IS_TOLD, READS_ENVIRONMENTS, PRINTS_KEYS].some(pattern => pattern.test(plain))) return true
    const readsFolders = areOfAnyProgram || READS_FOLDERS.test(plain)
    if (READS_OWN_FOLDER.test(plain) && holdsSecrets(folder)) return true
    for (const word of words.slice(1)) {
      const text = replaceVariables(word, folder)
      if (text === undefined && !PRINTS_ITS_WORDS.test(plain)) return true
      for (const path of findPaths(text ?? '')) {
        const pattern = path.search(PATTERN)
        const known = unmark(pattern < 0 ? path : path.slice(0, path.lastIndexOf('/', pattern) + 1))
        try {
          const place = await secrets.resolve(resolve(folder, known))
          if ((pattern >= 0 || readsFolders) && holdsSecrets(place)) return true
        } catch (error) {
          if (error instanceof AccessDenied) return true // whatever else fails finds nothing to read either
        }
      }
    }
  }
  return false
}

/** What a shell replaces by the names that fit. */
const PATTERN = /[*?[{]/
const VARIABLE = /\$(?:env:)?(\w+)|\$\{(\w+)\}/gi

// In quotes these signs are plain letters, as in `grep 'a.*b'`. They are marked by their place among the private ones.

const MARKED = 0xe000

const markQuoted = (command: string) =>
  command.replace(/'[^']*'|"[^"]*"/g, quoted =>
    quoted.replace(quoted.startsWith("'") ? /[*?[{~$]/g : /[*?[~]|(?<!\$)\{/g, sign =>
      String.fromCharCode(MARKED + sign.charCodeAt(0)),
    ),
  )

const unmark = (text: string) =>
  text.replace(/[\ue000-\ue07f]/g, sign => String.fromCharCode(sign.charCodeAt(0) - MARKED))

/** Undefined where only the shell knows: it has variables of its own, and finds the homes of all users ("~ann"). */
function replaceVariables(word: string, folder: string): string | undefined {
  const variables: NodeJS.ProcessEnv = { ...process.env, HOME: homedir(), PWD: folder }
  const isKnown = [...word.matchAll(VARIABLE)].every(
    ([, name, braced]) => variables[name ?? braced ?? ''] !== undefined,
  )
  if (!isKnown || /(^|=)~[^\\/]/.test(word)) return undefined
  return word
    .replace(VARIABLE, (_, name, braced) => variables[name ?? braced] ?? '')
    .replace(/(^|=)~(?=[\\/]|$)/, (_, before) => before + homedir())
}

/** What a word may name: as a whole, behind its "=", and behind a letter that it is joined to ("-f/etc/hosts"). */
const findPaths = (text: string) => [text, text.replace(/^[^=]*=/, ''), text.replace(/^-\w*/, '')].filter(Boolean)
