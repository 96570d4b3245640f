// Git starts whatever programs its settings and hooks name, outside of any room. So a command leaves nothing behind that
// changes which ones: what was there before stays closed to it, and what has come meanwhile is looked through afterwards.
// No list of places decides. A repository is what git takes for one, and its settings tell where else to look.
import {
  chmodSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { once } from 'es-toolkit'
import { getLogger } from '../../../logging/logger'
import { at, attempt, describe, follow, forgetTexts, fromBytePath, isText, lstat, toBytePath } from '../byte-paths'
import { PROTECTED_NAMES } from '../write-paths'
import {
  canWrite,
  type Findings,
  findDeciding,
  findGitFolder,
  hasLongIds,
  isBelow,
  type Kind,
  leadsToReadable,
  mayFetchFrom,
  type WritablePlaces,
} from './find-deciding'
import { FolderListings } from './folder-listings'
import { staysInside } from './git-index'
import { keepHarmlessSettings, keepHarmlessState } from './harmless-settings'
import { getContent, isShared, type KeptState, putBack, readState, separate, setAside, takeAway } from './kept-state'
import { identify } from './temporary-folders'

interface Known {
  kind: Kind
  /** Missing for secrets that all commands find closed. */
  state?: KeptState
  /** Some command can change it. Otherwise it is the user who does, as long as the same file lies there. */
  isOpen: boolean
  identity?: string
}

/** Each one makes the start of a command slower: 300 cost a quarter of a second. The others are put back afterwards. */
const MOST_CLOSED = 50
const MOST_LOOKS = 50
const BEAT_MS = 1000
const log = getLogger('sandbox')

/** What `mend` needs. It lies on the disk while commands run, as the program may be killed before they end. */
interface Journal {
  places: { [Name in keyof WritablePlaces]: string[] }[]
  known: [string, Known][]
  gitFolders: string[]
}

export class RepositoryGuards {
  private readonly running = new Set<WritablePlaces>()
  /** As it was before the first of the commands that run now. */
  private readonly known = new Map<string, Known>()
  private readonly gitFolders = new Set<string>()
  private turn: Promise<unknown> = Promise.resolve()
  private journal: { path: string; beat: NodeJS.Timeout } | undefined

  constructor(private readonly listings = new FolderListings(PROTECTED_NAMES)) {}

  /** While commands run. */
  get isBusy(): boolean {
    return this.running.size > 0
  }

  /** Whether a command that runs now can write there. */
  isChanging(path: string): boolean {
    return [...this.running].some(places => canWrite(places, follow(toBytePath(path))))
  }

  /** Before a command starts. Gives what has to be closed to it. `since` as in `FolderListings`, here and below. */
  begin(places: WritablePlaces, journalPath: string, since?: number): Promise<string[]> {
    return this.inTurn(async () => {
      // What running commands have made so far counts as new when they end.
      this.learn(await this.look(places, [...this.running], since))
      const within = [...this.known].filter(([path]) => canWrite(places, path))
      const closed = new Set(
        within
          .filter(([path, known]) => isBelow(path, places.granted) && isClosable(path, known))
          .sort(byUrgency)
          .slice(0, MOST_CLOSED)
          .map(([path]) => path),
      )
      for (const [path, known] of within) {
        if (closed.has(path)) {
          known.identity ??= identify(path)
          continue
        }
        known.isOpen = true
        known.state ??= readDeciding(path, known.kind)
      }
      if (this.running.size > 0) forgetTexts()
      this.running.add(places)
      this.writeJournal(journalPath)
      return [...closed].map(fromBytePath)
    })
  }

  /** When nothing of the command runs any more. Gives the places by which git would have started its programs. */
  end(places: WritablePlaces, since?: number): Promise<string[]> {
    return this.inTurn(async () => {
      try {
        return (await this.mend(places, undefined, since)).map(fromBytePath)
      } finally {
        this.running.delete(places)
        if (this.running.size === 0) this.forget()
        else forgetTexts()
      }
    })
  }

  /** For the commands that ran when the program was killed. What has changed since then is the user's work. */
  recover(journalPath: string): Promise<string[]> {
    const journal = attempt(() => JSON.parse(readFileSync(journalPath, 'utf8')) as Journal)
    const killed = attempt(() => statSync(journalPath).mtimeMs + BEAT_MS * 2)
    return this.inTurn(async () => {
      const mended = new Set<string>()
      for (const [path, known] of journal?.known ?? []) this.known.set(path, known)
      for (const folder of journal?.gitFolders ?? []) this.gitFolders.add(folder)
      for (const { granted, free, closed, readable } of journal?.places ?? []) {
        const places = {
          granted: new Set(granted),
          free: new Set(free),
          closed: new Set(closed),
          readable: new Set(readable),
        }
        for (const path of await this.mend(places, killed)) mended.add(fromBytePath(path))
      }
      this.forget()
      rmSync(journalPath, { force: true })
      if (mended.size) log.warn('Git would have started programs of a command by', ...mended)
      return [...mended]
    })
  }

  private writeJournal(path: string): void {
    const places = [...this.running].map(({ granted, free, closed, readable = [] }) => ({
      readable: [...readable],
      granted: [...granted],
      free: [...free],
      closed: [...closed],
    }))
    const journal: Journal = { places, known: [...this.known], gitFolders: [...this.gitFolders] }
    mkdirSync(dirname(path), { recursive: true })
    writeFileSync(`${path}.new`, JSON.stringify(journal))
    renameSync(`${path}.new`, path)
    if (this.journal) return
    const beat = setInterval(() => attempt(() => utimesSync(path, new Date(), new Date())), BEAT_MS)
    this.journal = { path, beat: beat.unref() }
  }

  private forget(): void {
    this.known.clear()
    this.gitFolders.clear()
    if (!this.journal) return
    clearInterval(this.journal.beat)
    rmSync(this.journal.path, { force: true })
    this.journal = undefined
  }

  private inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.turn.then(work)
    this.turn = result.catch(() => {})
    return result
  }

  private async look(
    places: WritablePlaces,
    others: readonly WritablePlaces[] = [],
    since?: number,
  ): Promise<Findings> {
    const roots = [...places.granted, ...places.free].filter(root => !others.some(other => canWrite(other, root)))
    const taken = others.flatMap(({ granted, free }) => [...granted, ...free])
    const closed = new Set([...places.closed, ...taken])
    return findDeciding(await this.listings.walk(roots, closed, this.running.has(places), since), places)
  }

  private learn({ deciding, gitFolders }: Findings): void {
    for (const [path, kind] of deciding) {
      // Of an index only the time is known, which doesn't tell all that a running command does.
      if (this.known.has(path) || (kind === 'index' && this.running.size > 0)) continue
      const isOpen = [...this.running].some(places => canWrite(places, path))
      const state = kind === 'secret' && !isOpen ? undefined : readDeciding(path, kind)
      this.known.set(path, { kind, isOpen, state })
    }
    for (const folder of gitFolders) this.gitFolders.add(folder)
  }

  /** Leaves alone what has changed later than `latest`. */
  private async mend(places: WritablePlaces, latest = Number.POSITIVE_INFINITY, since?: number): Promise<string[]> {
    const mended = new Set<string>()
    const change = (path: string, work: () => void, isTold = true) => {
      if ((lstat(path)?.ctimeMs ?? Number.POSITIVE_INFINITY) > latest) return
      if (isTold) mended.add(path)
      try {
        work()
      } catch (error) {
        log.error(`Git may start programs of a command by way of ${fromBytePath(path)}:`, error)
      }
    }
    for (const [path, known] of this.known) {
      if (!canWrite(places, path)) continue
      if (known.isOpen) this.mendKnown(path, known, places, change)
      else if (known.identity && known.identity !== identify(path)) this.mendReplaced(path, known, places, change)
    }
    for (let looks = 0; looks < MOST_LOOKS; looks++) {
      const found = await this.look(places, [], looks ? undefined : since)
      const fresh = [...found.deciding].filter(([path]) => !this.known.has(path))
      const before = mended.size
      // A copy of people's own repository goes on as it was. Whatever its settings name there is judged by itself.
      const copies = once(
        () => new Set([...this.known.values()].map(({ kind, state }) => `${kind} ${getContent(state)}`)),
      )
      const isCopy = (kind: Kind, state: KeptState) => copies().has(`${kind} ${getContent(state)}`)
      // Programs that only such settings have named are nothing but files, and so is what only such links have led to.
      const getTurn = (path: string, kind: Kind) => (found.linked.has(path) ? 2 : kind === 'programs' ? 1 : 0)
      for (let turn = 0; turn <= 2 && mended.size === before; turn++) {
        for (const [path, kind] of fresh) {
          if (getTurn(path, kind) === turn) this.mendNew(path, kind, places, isCopy, change)
        }
      }
      if (mended.size > before) continue
      this.learn(found) // for the commands that still run
      break
    }
    return [...mended]
  }

  private mendKnown(path: string, { kind, state }: Known, places: WritablePlaces, change: Change): void {
    const now = readDeciding(path, kind)
    if (!state || isDeepStrictEqual(now, state)) return
    if (kind === 'index' || kind === 'conflicts' || kind === 'remote') {
      mendLists(path, kind, change)
      return
    }
    if (now && getContent(now) === getContent(state)) {
      change(path, () => separate(path, now), false)
      return
    }
    if (kind !== 'state' && isBelow(path, places.granted)) {
      const isGone = kind !== 'secret' && !now && (!lstat(dirname(path)) || isInactive(state))
      if (!isGone) change(path, () => putBack(path, state))
      return
    }
    // Elsewhere a repository may get other settings, as long as they are harmless. Nothing comes back there: another instance
    // of the program may have taken it away.
    if (!now || isInactive(now) || (kind === 'entry' && leadsToReadable(path, places))) return
    const before = 'bytes' in state ? state.bytes : ''
    if ('bytes' in now && (kind === 'settings' || kind === 'state'))
      this.mendText(path, kind, places, now, before, change)
    else change(path, () => setAside(path))
  }

  /**
   * Whoever replaces a closed file opens its place to the commands that run, and git replaces the settings with each change.
   * So nobody can tell who has made the later ones, and only harmless ones stay.
   */
  private mendReplaced(path: string, { kind, state }: Known, places: WritablePlaces, change: Change): void {
    const now = readDeciding(path, kind)
    if (!now || !state || isDeepStrictEqual(now, state)) return
    if (kind === 'settings' && 'bytes' in now)
      this.mendText(path, kind, places, now, 'bytes' in state ? state.bytes : '', change)
    else change(path, () => putBack(path, state))
  }

  private mendNew(
    path: string,
    kind: Kind,
    places: WritablePlaces,
    isCopy: (kind: Kind, state: KeptState) => boolean,
    change: Change,
  ): void {
    if (kind === 'secret') return
    const isNewWay = path.endsWith(`${sep}commondir`) && !this.gitFolders.has(dirname(path))
    if ((kind === 'entry' || (kind === 'way' && isNewWay)) && leadsToReadable(path, places)) return // it is judged there
    if (kind === 'index' || kind === 'conflicts' || kind === 'remote') {
      mendLists(path, kind, change)
      return
    }
    if (kind === 'depth') {
      change(path, () => chmodSync(at(path), 0))
      return
    }
    const state = readDeciding(path, kind)
    if (!state || isInactive(state)) return
    if (isCopy(kind, state)) {
      if (isShared(state)) change(path, () => separate(path, state), false)
      return
    }
    const isText = 'bytes' in state && (kind === 'settings' || kind === 'state')
    if (isText) this.mendText(path, kind, places, state, '', change)
    else change(path, () => setAside(path))
  }

  private mendText(
    path: string,
    kind: Kind,
    places: WritablePlaces,
    now: Extract<KeptState, { bytes: string }>,
    before: string,
    change: Change,
  ): void {
    const bytes =
      kind === 'state'
        ? keepHarmlessState(basename(path), now.bytes, before)
        : keepHarmlessSettings(now.bytes, before, {
            mayWorkIn: folder => findGitFolder(resolve(dirname(path), folder)) === dirname(path),
            mayFetchFrom: folder => mayFetchFrom(path, folder, places),
          })
    if (bytes === now.bytes) {
      if (now.names) change(path, () => separate(path, now), false)
      return
    }
    change(path, () => (bytes.trim() ? putBack(path, { ...now, bytes }) : setAside(path)))
  }
}

type Change = (path: string, work: () => void, isTold?: boolean) => void

function mendLists(path: string, kind: 'index' | 'conflicts' | 'remote', change: Change): void {
  if (!lstat(path)) return
  // Nobody misses it: without the list of conflicts git only forgets how people solved them.
  if (kind !== 'index') change(path, () => takeAway(path), kind === 'remote')
  else if (!staysInside(path, hasLongIds(dirname(path)))) change(path, () => setAside(path))
}

/** Git never starts what its templates call a sample. */
function readDeciding(path: string, kind: Kind): KeptState | undefined {
  if (kind === 'depth') return undefined
  if (kind === 'index') return attempt(() => ({ unread: describe(lstatSync(at(path))) }))
  return readState(path, kind === 'programs' ? name => !name.endsWith('.sample') : undefined)
}

const isInactive = (state: KeptState) => 'entries' in state && Object.keys(state.entries).length === 0

/**
 * Not where a command could still change it: by another name of the same file, or with a link in its place. A name that is no
 * text can't be handed over, and an interrupted operation may go on.
 */
const isClosable = (path: string, { kind, state }: Known) =>
  !['state', 'index', 'conflicts', 'remote', 'depth'].includes(kind) &&
  !(state && 'link' in state) &&
  !hasOtherNames(path, state) &&
  isText(path)

const hasOtherNames = (path: string, state: KeptState | undefined): boolean =>
  state && 'entries' in state
    ? Object.entries(state.entries).some(([name, entry]) => hasOtherNames(join(path, name), entry))
    : (lstat(path)?.nlink ?? 0) > 1 && !lstat(path)?.isDirectory()

/** People's own git may run while a command does. */
const byUrgency = ([one, { kind }]: [string, Known], [other, { kind: otherKind }]: [string, Known]) =>
  Number(kind === 'secret') - Number(otherKind === 'secret') || one.split(sep).length - other.split(sep).length
