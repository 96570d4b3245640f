import { readdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { basename, dirname, join, resolve } from 'node:path'
import { memoize } from 'es-toolkit'
import { at, attempt, follow, lstat, readBytes, readLink, stat, toBytePath } from '../byte-paths'
import { createPause, type Listing, OLD_REMOTES, OPERATIONS } from './folder-listings'
import { listNamedPaths, type NamedPath } from './harmless-settings'
import { isSetAside } from './kept-state'

/** Where a command writes. All paths are byte paths and free of links. */
export interface WritablePlaces {
  /** Folders of people's own, in which it changes nothing that decides about programs, and no secrets. */
  granted: ReadonlySet<string>
  /** The chat's own folder and the temporary ones, where it may well give its repositories another remote. */
  free: ReadonlySet<string>
  /** Out of reach, but for folders above that lie within. */
  closed: ReadonlySet<string>
  /** What lies in the closed ones and is open for reading. */
  readable?: ReadonlySet<string>
}

export type Kind =
  | 'secret'
  /** A file or link ".git", which leads to a repository elsewhere. */
  | 'entry'
  /** Leads to settings or hooks elsewhere. */
  | 'way'
  | 'settings'
  /** A folder of hooks, or a program that settings name. */
  | 'programs'
  /** What an interrupted operation, such as a rebase, knows of itself. */
  | 'state'
  /** Tells git where to write its files. */
  | 'index'
  /** Names files whose text git copies into its folder when people commit: it may be any file. */
  | 'conflicts'
  /** An address of another repository, in a file that no git of today writes. */
  | 'remote'
  /** A folder whose path is so long that what lies deeper can't be looked at. */
  | 'depth'

export interface Findings {
  /** By paths that are free of links. */
  deciding: Map<string, Kind>
  gitFolders: Set<string>
  /** Of the deciding ones, those to which a link leads. */
  linked: Set<string>
}

export async function findDeciding(listings: readonly Listing[], places: WritablePlaces): Promise<Findings> {
  const findings: Findings = { deciding: new Map(), gitFolders: new Set(), linked: new Set() }
  const gitWritesIn = new Set<string>()
  const ofUser = listUserSettings().map(path => ({ path, names: readNames(path) }))

  const walked = new Set(listings.map(({ folder }) => folder)) // free of links
  const followFolder = memoize((folder: string) => (walked.has(folder) ? folder : follow(folder)))

  const add = (path: string, kind: Kind) => {
    const stats = lstat(path)
    if (!stats) return
    const place = join(followFolder(dirname(path)), basename(path))
    const isFollowed = stats.isSymbolicLink() && kind !== 'entry'
    if (canWrite(places, place)) findings.deciding.set(place, isFollowed ? 'way' : kind)
    if (isFollowed) addLinked(path, kind)
    if (kind === 'programs') for (const link of listLinks(isFollowed ? follow(path) : place)) addLinked(link, kind)
  }

  const addLinked = (link: string, kind: Kind) => {
    const end = follow(link)
    if (end === link || !canWrite(places, end)) return
    findings.deciding.set(end, kind)
    findings.linked.add(end)
  }

  const walkedLinks = new Map(listings.map(({ folder, links }) => [folder, links]))
  const listLinks = memoize((folder: string) => {
    const names = walkedLinks.get(folder) ?? attempt(() => readdirSync(at(folder), 'latin1')) ?? []
    return names.map(name => join(folder, name)).filter(path => lstat(path)?.isSymbolicLink())
  })

  /** Names are meant from the folder where git runs, or from that of the settings. */
  const addNames = (
    names: readonly NamedPath[],
    settings: string,
    folders: readonly string[],
    read = new Set([settings]),
  ) => {
    for (const { path: name, mayBeFolder, isSettings, isWork } of names) {
      const path = name.replace(/^~[^/]*(?=\/)/, toBytePath(homedir()))
      if (isSettings) {
        const further = resolve(dirname(settings), path)
        if (!read.has(further)) addSettings(further, folders, read)
        continue
      }
      for (const folder of path.startsWith('/') ? ['/'] : folders) {
        const program = resolve(folder, path)
        if (isWork) {
          for (let way = program; canWrite(places, way); way = dirname(way)) {
            if (lstat(way)?.isSymbolicLink()) add(way, 'way')
          }
          continue
        }
        const stats = stat(program)
        const isFolder = stats?.isDirectory() && mayBeFolder && !holdsWork(program, folders)
        if (stats?.isFile() || isFolder) add(program, 'programs')
      }
    }
  }

  /** As do the folders of projects, which hold no programs of git. */
  const holdsWork = (program: string, folders: readonly string[]) =>
    [...folders, ...places.granted, ...places.free].some(folder => isBelow(folder, new Set([program])))

  const addSettings = (path: string, folders: readonly string[], read = new Set<string>()) => {
    read.add(path)
    add(path, 'settings')
    addNames(readNames(path), path, folders, read)
  }

  const addRepository = (folder: string, gitFolder: string) => {
    const common = findCommonFolder(gitFolder)
    const folders = [...new Set([folder, gitFolder])]
    findings.gitFolders.add(gitFolder)
    gitWritesIn.add(gitFolder).add(common)
    add(join(gitFolder, 'commondir'), 'way')
    for (const name of new Set([gitFolder, common])) {
      addSettings(join(name, 'config'), folders)
      add(join(name, 'hooks'), 'programs')
    }
    addSettings(join(gitFolder, 'config.worktree'), folders)
    for (const { path, names } of ofUser) addNames(names, path, folders)
  }

  for (const { path, names } of ofUser) {
    add(path, 'settings')
    addNames(names, path, [])
  }
  // A command may write in a part of a repository only.
  for (const folder of new Set([...places.granted, ...places.free].flatMap(listFoldersAround))) {
    const gitFolder = findGitFolder(folder)
    if (gitFolder) addRepository(folder, gitFolder)
  }
  const pause = createPause()
  for (const { folder, wanted, hasGitEntry, isGitFolder } of listings) {
    await pause()
    if (folder.length > LONGEST_PATH) findings.deciding.set(folder, 'depth')
    for (const name of wanted) {
      if (isBelow(folder, places.granted)) findings.deciding.set(join(folder, name), 'secret')
    }
    if (hasGitEntry) {
      const entry = join(folder, '.git')
      if (!lstat(entry)?.isDirectory()) add(entry, 'entry')
      const gitFolder = findGitFolder(folder)
      if (gitFolder) addRepository(folder, gitFolder)
    }
    if (isGitFolder && !findings.gitFolders.has(folder)) addRepository(folder, folder)
  }
  for (const { folder, ofGit } of listings) {
    const isOperation = OPERATIONS.includes(basename(folder)) && findings.gitFolders.has(dirname(folder))
    if (isOperation) for (const name of ofGit) if (!isSetAside(name)) add(join(folder, name), 'state')
    const isRemote = OLD_REMOTES.includes(basename(folder)) && gitWritesIn.has(dirname(folder))
    if (isRemote) for (const name of ofGit) add(join(folder, name), 'remote')
    if (!findings.gitFolders.has(folder)) continue
    if (ofGit.includes('MERGE_RR')) add(join(folder, 'MERGE_RR'), 'conflicts')
    for (const name of ofGit) if (/^(shared)?index(\.[\da-f]+)?$/i.test(name)) add(join(folder, name), 'index')
  }
  // Git writes through links in its folders, be it into its own settings. It makes none itself, but for its HEAD.
  const worktrees = new Set(listings.filter(({ hasGitEntry }) => hasGitEntry).map(({ folder }) => folder))
  for (const { folder, links } of listings) {
    if (!links.length || !isBelow(folder, gitWritesIn)) continue
    const around = findAround(folder, path => gitWritesIn.has(path) || worktrees.has(path))
    for (const name of links) {
      const link = join(folder, name)
      const isOwn = gitWritesIn.has(around) ? name === 'HEAD' && leadsToBranch(link) : staysIn(link, around)
      if (!isOwn) add(link, 'way')
    }
  }
  return findings
}

const leadsToBranch = (link: string) => /^refs\/(?!.*\.\.)/.test(attempt(() => readLink(link)) ?? '')

/** For those of a worktree that lies in a folder of git, where packages link their programs. */
const staysIn = (link: string, folder: string) =>
  stat(link)
    ? isBelow(follow(link), new Set([folder]))
    : !/^\/|(^|\/)\.\.(\/|$)/.test(attempt(() => readLink(link)) ?? '/')

const findAround = (path: string, isWanted: (folder: string) => boolean): string =>
  isWanted(path) || path === dirname(path) ? path : findAround(dirname(path), isWanted)

/** The system takes no more than 4096 letters, and a name may have 255. */
const LONGEST_PATH = 3800

function listFoldersAround(path: string): string[] {
  const folder = dirname(path)
  return folder === path ? [] : [folder, ...listFoldersAround(folder)]
}

/** The repository that git finds by the entry ".git" of a folder that is free of links. */
export function findGitFolder(folder: string): string | undefined {
  const entry = join(folder, '.git')
  if (lstat(entry)?.isDirectory()) return entry
  if (stat(entry)?.isDirectory()) return follow(entry)
  const text = read(entry)
  return text.startsWith('gitdir: ') ? follow(resolve(folder, readWay(text.slice(8)))) : undefined
}

function findCommonFolder(gitFolder: string): string {
  const way = readWay(read(join(gitFolder, 'commondir')))
  return way ? follow(resolve(gitFolder, way)) : gitFolder
}

/** As git does: without the ends of lines behind all of it, and then up to the first zero. */
function readWay(text: string): string {
  let end = text.length
  while (/[\r\n]/.test(text[end - 1] ?? '')) end--
  return text.slice(0, end).split('\0', 1)[0] ?? ''
}

/**
 * Whether a new ".git" or "commondir" leads to a repository that commands may read. From a private one of the user git would
 * put files where the next command reads them.
 */
export function leadsToReadable(path: string, places: WritablePlaces): boolean {
  const folder = dirname(path)
  if (basename(path) === 'commondir') return read(path) !== '' && canRead(places, findCommonFolder(folder))
  return canRead(places, findGitFolder(folder) ?? path)
}

/** With SHA-256 in the place of SHA-1. */
export const hasLongIds = (gitFolder: string) =>
  /^[ \t]*objectformat[ \t]*=[ \t]*sha256[ \t\r]*$/im.test(read(join(findCommonFolder(gitFolder), 'config')))

/** Those that git reads in every repository. */
function listUserSettings(): string[] {
  const { XDG_CONFIG_HOME, GIT_CONFIG_GLOBAL } = process.env
  const own = [join(XDG_CONFIG_HOME || join(homedir(), '.config'), 'git/config'), join(homedir(), '.gitconfig')]
  return ['/etc/gitconfig', ...own, ...(GIT_CONFIG_GLOBAL ? [GIT_CONFIG_GLOBAL] : [])].map(toBytePath)
}

/** Whether no command is kept from reading what lies at the place that the settings of a repository name. */
export function mayFetchFrom(settings: string, place: string, places: WritablePlaces): boolean {
  const path = place.replace(/^~[^/]*(?=\/)/, toBytePath(homedir()))
  const gitFolder = dirname(settings)
  return [gitFolder, dirname(gitFolder)]
    .map(folder => resolve(folder, path))
    .every(end => !stat(end) || canRead(places, follow(end)))
}

const readNames = (path: string) => listNamedPaths(read(path))

const read = (path: string) => (stat(path)?.isFile() && attempt(() => readBytes(follow(path)))) || ''

/** The nearest rule counts. */
export function canWrite(places: WritablePlaces, path: string): boolean {
  if (places.granted.has(path) || places.free.has(path)) return true
  return !places.closed.has(path) && path !== dirname(path) && canWrite(places, dirname(path))
}

function canRead(places: WritablePlaces, path: string): boolean {
  if (places.granted.has(path) || places.free.has(path) || places.readable?.has(path)) return true
  return !places.closed.has(path) && (path === dirname(path) || canRead(places, dirname(path)))
}

export const isBelow = (path: string, folders: ReadonlySet<string>): boolean =>
  folders.has(path) || (path !== dirname(path) && isBelow(dirname(path), folders))
