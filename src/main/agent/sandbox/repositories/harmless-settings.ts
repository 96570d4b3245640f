// The settings of git as text. Most of what they say is harmless, and the rest may start programs: which of it does changes
// with every version, so only what is known to be harmless counts as that.
import { isDeepStrictEqual } from 'node:util'
import { PLAIN_SETTINGS } from './git-settings'

const HARMLESS: readonly RegExp[] = [
  /^core\.(repositoryformatversion|filemode|bare|logallrefupdates|ignorecase|precomposeunicode|symlinks|sharedrepository)$/,
  /^core\.(sparsecheckout|sparsecheckoutcone|abbrev|longpaths|compression|commitgraph|untrackedcache|preloadindex)$/,
  /^(extensions|advice|column)\.[a-z]+$/,
  /^color\..+$/,
  /^remote\..*\.(url|pushurl|fetch|push|mirror|tagopt|prune|promisor|partialclonefilter|followremotehead|gh-resolved)$/,
  /^branch\..*\.(remote|pushremote|merge|rebase|description|vscode-merge-base|gh-merge-base)$/,
  /^submodule\.(.*\.)?(url|active|branch|shallow|ignore)$/,
  /^lfs\.(repositoryformatversion|.*\.access)$/,
  /^(index\.version|gc\.auto|http\.postbuffer|rerere\.enabled|commit\.gpgsign|diff\.noprefix|blame\.ignorerevsfile)$/,
]
const WORK = /^(core\.worktree|commit\.template)$/
/** They name folders of people's projects, or a text that git reads. */
const NAMES_NO_PROGRAM = /^(maintenance\.repo|gui\.recentrepo|core\.worktree|mailmap\.file)$/
/** `name::address` and `name://address` have git start a program of that name, but for those that it knows itself. */
const NAMES_A_HELPER = /^\s*"?(?!(https?|ssh|git|file):\/\/)[\w+.-]+:(:|\/\/)/i

/** As `git lfs install` writes them: they start what people have installed. */
const OF_LFS =
  /^filter\.lfs\.(clean=git-lfs clean -- %f|smudge=git-lfs smudge( --skip)? -- %f|process=git-lfs filter-process( --skip)?|required=true)$/

/** One setting a line, and nothing that goes on in the next one. */
const SECTION = /^\s*\[([a-z][a-z\d-]*)(?: "((?:[^"\\\0]|\\["\\])*)")?\]$/i
const SETTING = /^\s*([a-z][a-z\d-]*)\s*(?:=([^"\\;#\0]*|\s*"(?:[^"\\\0]|\\["\\nt])*"))?$/i
const REMARK = /^\s*([#;].*)?$/

interface Line {
  text: string
  /** `section.name` in small letters; undefined where the line isn't written as git itself writes them. */
  key?: string
  value: string
  section?: string
}

function readLines(text: string): Line[] {
  let section: string | undefined
  return text.split('\n').map(text => {
    const line = text.trimEnd()
    const start = SECTION.exec(line)
    if (start || /^\s*\[/.test(text)) {
      section = start ? [start[1]?.toLowerCase(), start[2]].filter(part => part !== undefined).join('.') : undefined
      return { text, key: start ? '' : undefined, value: '', section }
    }
    if (REMARK.test(text)) return { text, key: '', value: '' }
    const [, name, value = ''] = SETTING.exec(line) ?? []
    return { text, key: section && name && `${section}.${name.toLowerCase()}`, value, section }
  })
}

const isHarmless = ({ key, value }: Line) =>
  key === '' ||
  (key !== undefined &&
    (PLAIN_SETTINGS.has(key) ||
      HARMLESS.some(harmless => harmless.test(key)) ||
      OF_LFS.test(`${key}=${value.trim()}`)) &&
    !NAMES_A_HELPER.test(value))

/** The repositories that people's git asks by itself. */
const ADDRESS = /^(remote\..*\.(url|pushurl)|branch\..*\.(remote|pushremote)|submodule\..*\.url)$/

/** What an address means on this disk; undefined where it leads to another computer. */
function findLocal(address: string): string | undefined {
  const [, place] = /^file:\/\/[^/]*(\/.*)$/i.exec(address) ?? []
  if (place)
    return place.replace(/%([\da-f]{2})/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
  return /^[^/]*:/.test(address) ? undefined : address
}

/** Judges folders that settings name, as people's git writes and reads there. */
export interface Folders {
  /** The one of "core.worktree": git writes there what the repository holds. */
  mayWorkIn: (folder: string) => boolean
  /** Of a private repository, git would bring all files to where commands read them. */
  mayFetchFrom: (folder: string) => boolean
}

/** Leaves only what starts no program, for settings that may be hostile, and what they already said before. */
export function keepHarmlessSettings(text: string, before: string, { mayWorkIn, mayFetchFrom }: Folders): string {
  const isFine = (line: Line) => {
    const place = ADDRESS.test(line.key ?? '') ? findLocal(unquote(line.value)) : undefined
    return isHarmless(line) && (place === undefined || mayFetchFrom(place))
  }
  const listOthers = (lines: Line[]) => lines.filter(line => !isFine(line)).map(({ section, text }) => [section, text])
  const toSetting = ({ key, value }: Line) => `${key}=${value.trim()}`
  const known = new Set(readLines(before).map(toSetting))
  const lines = readLines(text)
  // People write some lines in ways of their own, and one that goes on in the next would take in what a command puts there.
  const isWhole = !before.includes('\\\n')
  if (isWhole && isDeepStrictEqual(listOthers(lines), listOthers(readLines(before)))) return text
  const kept = lines.filter(
    line =>
      isFine(line) ||
      (line.key !== undefined && known.has(toSetting(line))) ||
      (line.key === 'core.worktree' && mayWorkIn(unquote(line.value))),
  )
  return kept.length === lines.length ? text : kept.map(line => line.text).join('\n')
}

export interface NamedPath {
  path: string
  /** A folder counts only where it is meant: a word of an alias may be the name of one. */
  mayBeFolder: boolean
  /** Holds further settings. */
  isSettings: boolean
  /** A text, a folder or a repository of people's work. It may change, but no link may lead git elsewhere. */
  isWork?: boolean
}

/** Whatever the settings may name on the disk, be it a program, its script, a folder of hooks or further settings. */
export function listNamedPaths(text: string): NamedPath[] {
  const named = readLines(text).flatMap(line => {
    const [name = '', ...rest] = line.text.split('=')
    const value = unquote(rest.join('='))
    const work = WORK.test(line.key ?? '') ? value : ADDRESS.test(line.key ?? '') ? findLocal(value) : undefined
    if (work?.includes('/') || (work && line.key === 'commit.template')) {
      return [{ path: work, mayBeFolder: false, isSettings: false, isWork: true }]
    }
    if (isHarmless(line) || NAMES_NO_PROGRAM.test(line.key ?? '')) return []
    const isSettings = /^\s*path\s*$/i.test(name)
    const isFolder = /(hookspath|templatedir)\s*$/i.test(name)
    const isPlainAlias = /^alias\./.test(line.key ?? '') && !value.startsWith('!')
    const command = value.replace(/\$\{?(\w+)\}?/g, (_, name) => process.env[name] ?? '')
    const isCommand = !isSettings && !isFolder
    const words = listWords(command, isCommand).filter(word => word.includes('/') || !isPlainAlias)
    const whole = !isCommand || (value.includes('/') && !isPlainAlias) ? [value] : []
    return [...new Set([...whole, ...words])]
      .filter(path => path !== '')
      .map(path => ({ path, mayBeFolder: isFolder || path.includes('/'), isSettings }))
  })
  return named.slice(0, MOST_NAMED)
}

const QUOTED = /\\(.)|'([^']*)'|"((?:\\.|[^"\\])*)"/gs
const WORD = new RegExp(`([;|&()\`]+)|(?:${QUOTED.source}|[^\\s"'\\\\;|&()\`<>=!])+`, 'gs')

/**
 * What a command of the shell may mean on the disk, in quotes of any depth. The shell looks for a program "code" elsewhere: a
 * file of that name is people's own.
 */
function listWords(command: string, beginsWithProgram = true): string[] {
  let isFirst = beginsWithProgram
  return [...command.matchAll(WORD)].flatMap(([text, isEnd]) => {
    const word = text.replace(
      QUOTED,
      (_, sign, single, double) => sign ?? single ?? double.replace(/\\(["\\$`])/g, '$1'),
    )
    const isProgram = isFirst && !word.includes('/')
    isFirst = isEnd !== undefined
    if (isEnd) return []
    return [...(isProgram ? [] : [word]), ...(/\s/.test(word) ? listWords(word) : [])]
  })
}

/** More of them have been written to keep us busy, and settings of that kind don't stay. */
const MOST_NAMED = 1000

const unquote = (value: string) =>
  value
    .trim()
    .replace(/^"(.*)"$/, '$1')
    .replace(/\\(["\\])/g, '$1')

/**
 * What an interrupted rebase, cherry-pick or `git am` knows of itself, by the names of its files. Most of it is words and
 * numbers, but steps may be commands of the shell, and a strategy is the name of a program.
 */
const STATE: readonly [file: RegExp, line: RegExp][] = [
  [
    /^(git-rebase-todo(\.backup)?|done|todo)$/,
    /^\s*($|#|(pick|p|revert|reword|r|edit|e|squash|s|fixup|f|drop|d|label|l|reset|t|merge|m|update-ref|u)\s|(noop|break|b)$)/,
  ],
  [/^strategy$/, /^[a-z-]*$/],
  [
    /^opts$/,
    /^($|\[options\]$|\s*strategy = [a-z-]+$|\s*(no-commit|edit|signoff|record-origin|allow-ff|mainline|strategy-option|allow-\w[\w-]*|(keep|drop)-redundant-commits|default-msg-cleanup) = )/,
  ],
  [/^apply-opt$/, /^$/],
  [
    /^(\d+|abort-safety|amend|applying|author-script|autostash|cdate_is_adate|current-fixups|dirtyindex|end|final-commit|info|msg(-clean)?)$/,
    /^/,
  ],
  [
    /^(allow_rerere_autoupdate|(drop|keep)_redundant_commits|gpg_sign_opt|head|head-name|ignore_date|interactive)$/,
    /^/,
  ],
  [
    /^(keep|last|message(-fixup|-squash|id)?|msgnum|next|(no-)?reschedule-failed-exec|onto|orig-head|original-commit)$/,
    /^/,
  ],
  [
    /^(patch(-merge-index)?|dropped|quiet|quoted-cr|rebasing|refs-to-delete|rewritten(-list|-pending)?|scissors|sign|signoff|squash-onto)$/,
    /^/,
  ],
  [/^(stopped-sha|strategy_opts|threeway|update-refs|utf8|verbose)$/, /^/],
  [/^/, /^[\w-]*$/], // of another version: a single word names no program
]

/** Leaves the lines that start no program, and those that were there before. */
export function keepHarmlessState(file: string, text: string, before: string): string {
  const known = new Set(before.split('\n'))
  const harmless = STATE.find(([name]) => name.test(file))?.[1]
  const lines = text.split('\n')
  return lines.filter(line => line === '' || harmless?.test(line.trimEnd()) || known.has(line)).join('\n')
}
