// Where programs keep what they know of the user: keys, sign-ins, cookies, letters, all that was ever typed. What a model
// reads may go anywhere, so no command in its room and no file tool reads it, but for a folder in there that people chose.
//
// Nobody can name all these places. So whatever is hidden in the home folder is closed, and the lists say what is open.
import { type Dirent, existsSync, lstatSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { basename, delimiter, dirname, isAbsolute, join } from 'node:path'
import { getLoginShellPath } from '../../commands/interpreters/login-path'
import { setsCredentials } from '../../commands/without-credentials'
import { getAssetPath } from '../../environment/folders'
import { lookAgain } from './look-again'
import { findOtherNames } from './other-names'
import { findStraySecrets } from './stray-secrets'
import { isInside, isUnsafeResolvedPath, safeRealpathSync } from './write-grants'

/** Programs that people have installed for themselves, and what these need in order to run. Keys lie in none of them. */
const PROGRAMS: readonly string[] = [
  ...['.local/bin', '.local/lib', '.local/include', '.local/pipx', '.local/state/nix/profiles', '.nix-profile'],
  ...['fnm', 'mise/installs', 'mise/shims', 'nvm', 'pipx', 'pnpm', 'pypoetry', 'uv/python', 'uv/tools', 'virtualenv']
    .concat('virtualenvs', 'gem/ruby', 'coursier/bin', 'JetBrains/Toolbox/scripts', 'fonts')
    .map(name => `.local/share/${name}`),
  // Node
  ...['.nvm', '.fnm', '.volta/bin', '.volta/tools', '.nodenv', '.npm-global/bin', '.npm-global/lib', '.bun/bin'],
  ...['.bun/install', '.deno/bin', '.yarn/bin', '.yarn/releases', '.config/nvm', '.config/yarn/global'],
  // Python
  ...['.pyenv', '.virtualenvs', '.venv', '.venvs', '.conda/envs', '.conda/pkgs', '.rye/py', '.rye/shims', '.rye/tools'],
  // Rust, Go, Ruby, PHP, Java and others
  ...['.rustup', '.cargo/bin', '.cargo/env', '.cargo/git', '.cargo/registry', '.goenv', '.rbenv', '.rvm', '.gem/ruby'],
  ...['.composer/vendor', '.config/composer/vendor', '.sdkman', '.jenv', '.jabba', '.m2/repository', '.m2/wrapper'],
  ...['.gradle/caches', '.gradle/jdks', '.gradle/native', '.gradle/wrapper', '.ivy2/cache', '.ivy2/local'],
  ...['.asdf', '.ghcup', '.cabal/bin', '.cabal/packages', '.stack/programs', '.stack/snapshots', '.opam', '.elan'],
  ...['.juliaup', '.julia/artifacts', '.julia/compiled', '.julia/packages', '.luarocks/lib', '.luarocks/share'],
  ...['host', 'packs', 'sdk', 'sdk-manifests', 'shared', 'templates', 'tools'].map(name => `.dotnet/${name}`),
  ...['.dotnet/dotnet', '.nuget/packages', '.pub-cache/bin', '.pub-cache/hosted', '.swiftly', '.terraform.d/plugins'],
  // Browsers for tests, and models
  ...['.cache/ms-playwright', '.cache/puppeteer', '.cache/Cypress', '.cache/huggingface/hub', '.ollama/models'],
  ...['.fonts', '.terminfo'],
  // What git leaves out: else a command would add it to the repository
  ...['.gitignore', '.gitignore_global', '.config/git/ignore', '.config/git/attributes'],
  // On a Mac people's own files lie there too
  ...['Mobile Documents', 'CloudStorage', 'Python', 'pnpm', 'Java', 'Android/sdk', 'Fonts'].map(
    name => `Library/${name}`,
  ),
  'AppData/Local/Programs',
]

/** Open while they hold no key, as a login shell finds its programs by them. */
const SHELL_FILES: readonly string[] = [
  ...['.profile', '.bashrc', '.bash_profile', '.bash_login', '.bash_aliases'],
  ...['.zshrc', '.zshenv', '.zprofile', '.zlogin'],
]

/** Folders of programs that have no dot. */
const HIDDEN: Partial<Record<NodeJS.Platform, string>> = { linux: 'snap', darwin: 'Library', win32: 'AppData' }

/** Closed also to whoever chose a folder around them, such as ".config", but not to those who chose the very place. */
const KEYS: readonly string[] = [
  ...['.ssh', '.gnupg', '.aws', '.azure', '.kube', '.docker', '.npmrc', '.netrc', '.git-credentials', '.pypirc'],
  ...['.password-store', '.mozilla', '.thunderbird', '.local/share/keyrings', '.local/share/kwalletd'],
  ...['gh', 'glab-cli', 'hub', 'gcloud', 'doctl', 'rclone', 'sops', 'op', 'Bitwarden', 'github-copilot', 'mozilla']
    .concat('git/credentials', 'containers/auth.json', 'composer/auth.json', 'google-chrome', 'chromium')
    .concat('BraveSoftware', 'microsoft-edge', 'vivaldi', 'opera', 'Signal', 'Slack', 'discord', 'Element', 'evolution')
    .map(name => `.config/${name}`),
]

const LOOK_AGAIN_MS = 30_000

/** Free of links. What lies deeper decides: an open folder may lie in a closed one, and the other way round. */
export interface Credentials {
  closed: string[]
  open: string[]
  /** They lead to open places, and stand in closed ones. */
  links: string[]
}

/** `chosen` are the folders that people chose for the chat. */
export async function findCredentials(chosen: readonly string[] = []): Promise<Credentials> {
  const home = safeRealpathSync(homedir())
  const entries = list(home)
  const there = new Set(entries.map(({ name }) => name))
  const find = (names: readonly string[]) =>
    names
      .filter(name => there.has(name.split('/', 1)[0] ?? '')) // spares most of the looks
      .map(name => join(home, name))
      .filter(path => existsSync(path))
  const programs = [
    ...find(PROGRAMS),
    ...find(SHELL_FILES).filter(path => !holdsKey(path)),
    ...(await listOwnPrograms()),
  ]
  // With what links in there lead to, as people keep such files in a repository of their own.
  const links = [
    ...entries.filter(entry => isHidden(entry) && entry.isSymbolicLink()).map(toPath),
    ...(await findHiddenLinks(home)),
  ]
  const targets = links.filter(path => !programs.includes(path)).map(safeRealpathSync)
  const hidden = entries.filter(entry => isHidden(entry) && !entry.isSymbolicLink()).map(toPath)
  // A link may lead to what everybody needs.
  const mayBeClosed = (path: string) => (path !== home && isInside(home, path)) || !isUnsafeResolvedPath(path)
  const elsewhere = [...listElsewhere().map(safeRealpathSync), ...findOtherNames(home)]
  const places = [...hidden.filter(path => !programs.includes(path)), ...targets.filter(mayBeClosed), ...elsewhere]
  const isChosen = (path: string) => chosen.some(folder => isInside(folder, path))
  const closed = [...new Set([...places, ...(await findStraySecrets(home))])].filter(path => !isChosen(path))
  const open = [...new Set([...programs.map(safeRealpathSync), ...chosen])].filter(path =>
    [home, ...closed].some(isAround(path)),
  )
  const keys = find(KEYS)
    .map(safeRealpathSync)
    .filter(path => !chosen.includes(path) && !isClosed(path, { closed, open }))
  return { closed: [...closed, ...keys], open, links: programs.filter(isLink) }
}

/**
 * For a command's room. There the whole home is empty but for what is open, which costs a command less than to close so many
 * places, and holds for all that comes there while it runs. Only where a room is built of mounts.
 */
export function closeHome({ closed, open, links }: Credentials): Credentials {
  const home = safeRealpathSync(homedir())
  if (process.platform !== 'linux' || home === dirname(home) || home === safeRealpathSync(tmpdir()))
    return { closed, open, links: [] }
  const visible = list(home)
    .filter(entry => !isHidden(entry))
    .map(toPath)
  const inHome = (path: string) => path !== home && isInside(home, path)
  return {
    closed: [home, ...closed.filter(path => dirname(path) !== home)],
    open: [...open, ...visible.filter(path => !isLink(path) && !closed.includes(path))],
    links: [...new Set([...links.filter(inHome), ...visible.filter(isLink)])],
  }
}

const isLink = (path: string) => lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink() ?? false

/** The place must be free of links. */
export async function isCredential(place: string, chosen: readonly string[] = []): Promise<boolean> {
  return isClosed(place, await findCredentials(chosen))
}

/** Where capitals don't count, a place that differs in them only is closed too. */
function isClosed(place: string, { closed, open }: Pick<Credentials, 'closed' | 'open'>): boolean {
  const deepest = (paths: string[]) => Math.max(0, ...paths.map(path => path.length))
  const closing = closed.filter(path => isInside(path.toLowerCase(), place.toLowerCase()))
  return deepest(closing) > deepest(open.filter(isAround(place)))
}

const isAround = (place: string) => (folder: string) => isInside(folder, place)

/** Of the many folders in ".config" those below are looked through as well. */
const findHiddenLinks = lookAgain(async (home: string) => {
  const folders = list(home).filter(entry => isHidden(entry) && entry.isDirectory())
  const settings = list(join(home, '.config')).filter(entry => entry.isDirectory())
  const below = [...folders, ...settings].flatMap(folder => list(toPath(folder)))
  return below.filter(entry => entry.isSymbolicLink()).map(toPath)
}, LOOK_AGAIN_MS)

const toPath = ({ parentPath, name }: Dirent) => join(parentPath, name)

const isHidden = ({ name }: Dirent) => name.startsWith('.') || name === HIDDEN[process.platform]

function list(folder: string): Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return [] // a command can't read it either
  }
}

/** The same things where the system or people have put them outside of the home folder. */
function listElsewhere(): string[] {
  const { XDG_CONFIG_HOME, XDG_DATA_HOME, XDG_STATE_HOME, XDG_CACHE_HOME, XDG_RUNTIME_DIR } = process.env
  const folders = [XDG_CONFIG_HOME, XDG_DATA_HOME, XDG_STATE_HOME, XDG_CACHE_HOME, XDG_RUNTIME_DIR]
  const tickets = list(tmpdir()).filter(({ name }) => name.startsWith('krb5cc_'))
  return [
    ...folders.filter(folder => folder !== undefined).filter(isAbsolute),
    ...['/var/mail', '/var/spool/mail', `/run/user/${process.getuid?.()}`],
    ...tickets.map(({ name }) => join(tmpdir(), name)),
  ]
}

/** This program itself, and whatever the user starts by its name: its folder, and what programs keep beside that. */
async function listOwnPrograms(): Promise<string[]> {
  const path = await Promise.race([getLoginShellPath(), process.env.PATH]) // only commands wait for the shell
  const folders = (path ?? process.env.PATH ?? '').split(delimiter).filter(isAbsolute)
  const beside = folders
    .filter(folder => basename(folder) === 'bin')
    .flatMap(folder => ['lib', 'lib64', 'libexec', 'include'].map(name => join(dirname(folder), name)))
  const own = [dirname(process.execPath), dirname(getAssetPath()), tmpdir()]
  return [...own, ...folders, ...beside].filter(path => existsSync(path))
}

/** By their paths, with the time of the last change. */
const shellFiles = new Map<string, { changed: number; holdsKey: boolean }>()

/** One that can't be read counts as harmless: a command can't read it either. */
function holdsKey(path: string): boolean {
  try {
    const { mtimeMs: changed, size } = statSync(path)
    const known = shellFiles.get(path)
    if (known?.changed === changed) return known.holdsKey
    const holds = size > LONGEST_SHELL_FILE || setsCredentials(readFileSync(path, 'utf8'))
    shellFiles.set(path, { changed, holdsKey: holds })
    return holds
  } catch {
    return false
  }
}

const LONGEST_SHELL_FILE = 1024 * 1024
