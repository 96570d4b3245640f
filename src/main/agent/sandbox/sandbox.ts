// Each chat has a closed room of its own: a working folder, the folders that people granted, and the commands that run.
import { existsSync, lstatSync, mkdirSync, utimesSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, relative, sep } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { getErrorMessage } from '../../../shared/errors/error-status'
import type { InitSandboxReply, SandboxStatus } from '../../../shared/sandbox/requests'
import { clearFailedCommandRetries } from '../../commands/failed-commands'
import { getLoginShellPath } from '../../commands/interpreters/login-path'
import { runningCommands } from '../../commands/running-commands'
import { getLogger } from '../../logging/logger'
import {
  cleanupStaleSandboxDirs,
  findWorkingFolder,
  getSandboxFolders,
  type Room,
  type SandboxFolders,
} from './sandbox-folders'
import { SandboxSession } from './sandbox-session'
import { createWritePathGrant, getSafeUserWriteGrants, isInside, safeRealpathSync } from './write-grants'

const DEFAULT_SESSION = '__default__'
const log = getLogger('sandbox')

export class Sandbox {
  private readonly sessions = new Map<string, SandboxSession>()
  private knownFolders: SandboxFolders | undefined

  constructor(private readonly userData: string) {}

  /** Fails when nobody can use the sandbox, as its folders are somebody else's. */
  get folders(): SandboxFolders {
    this.knownFolders ??= getSandboxFolders(this.userData)
    return this.knownFolders
  }

  getSession(sessionId?: string): SandboxSession | undefined {
    return this.sessions.get(sessionId || DEFAULT_SESSION)
  }

  /** For work that can't do without one. */
  requireSession(sessionId?: string): SandboxSession {
    const session = this.getSession(sessionId)
    if (!session) throw new Error('Sandbox not initialized. Call initSandbox first.')
    return session
  }

  /** Opens the room of a chat, in the working folder that it had before if that is still there. */
  initSandboxWithTempDir(sessionId: string, workingDirectories: string[] = []): InitSandboxReply {
    try {
      const workingDirectory = this.resolveSandboxWorkingDir(sessionId)
      if (!workingDirectory) return { success: false, error: 'Invalid session ID' }
      mkdirSync(workingDirectory, { recursive: true, mode: 0o700 })
      if (!lstatSync(workingDirectory).isDirectory()) throw new Error(`${workingDirectory} is not a folder`)
      const now = new Date()
      utimesSync(workingDirectory, now, now) // work further down doesn't show in it, and old folders are removed
      const accepted = this.initSandbox(workingDirectory, sessionId, workingDirectories)
      return { success: true, workingDirectory, acceptedWorkingDirectories: accepted }
    } catch (error) {
      log.error('Sandbox initialization failed:', error)
      return { success: false, error: getErrorMessage(error) }
    }
  }

  /** Gives the folders that were granted. With other folders than before the chat gets a new room. */
  private initSandbox(workingDirectory: string, sessionId: string, wanted: string[]): string[] {
    const room: Room = {
      workingDirectoryGrant: createWritePathGrant(workingDirectory),
      userWriteGrants: getSafeUserWriteGrants(wanted),
      folders: this.folders,
    }
    if (!isDeepStrictEqual(this.sessions.get(sessionId)?.room, room)) {
      this.resetSandbox(sessionId)
      this.sessions.set(sessionId, new SandboxSession(sessionId, room))
      void getLoginShellPath() // which the first command would wait for
      log.info(`Sandbox session ${sessionId} initialized in ${workingDirectory}`)
    }
    return room.userWriteGrants.map(({ root }) => root)
  }

  /** Ends what runs in a chat's room and forgets it. The files stay. */
  resetSandbox(sessionId?: string): void {
    const key = sessionId || DEFAULT_SESSION
    clearFailedCommandRetries(key)
    runningCommands.stop({ place: 'room', sessionId: key })
    if (this.sessions.delete(key)) log.info(`Sandbox session ${key} reset`)
  }

  resetAllSessions(): void {
    for (const key of [...this.sessions.keys()]) this.resetSandbox(key)
    clearFailedCommandRetries()
  }

  killRunningCommand(sessionId?: string, toolCallId?: string): { killed: boolean } {
    const key = sessionId || DEFAULT_SESSION
    const killed = runningCommands.stop({ place: 'room', sessionId: key, toolCallId })
    if (killed) log.info('Killed running sandbox command', toolCallId ?? '', `for session ${key}`)
    return { killed }
  }

  getStatus(sessionId?: string): SandboxStatus {
    const session = this.getSession(sessionId)
    return {
      state: session ? 'initialized' : 'idle',
      workingDirectory: session?.workingDirectory ?? null,
      platform: process.platform,
      homeDirectory: homedir(),
    }
  }

  /** Where the working folder of a chat is or would be. */
  resolveSandboxWorkingDir(sessionId: string): string | null {
    return findWorkingFolder(this.folders, sessionId)
  }

  /** A file that a model names without its folder, in the first room that has it. */
  findInRooms(path: string): string | undefined {
    const rooms = [...this.sessions.values()].map(session => join(session.workingDirectory, path))
    return rooms.find(place => existsSync(place))
  }

  /** The folder of one chat in which a file lies, among its rooms and what it keeps. */
  findChatFolder(place: string): string | undefined {
    const root = this.getSandboxAllowedRoots().find(allowed => isInside(allowed, place))
    const isShared = [this.folders.artifacts, this.folders.temporary].map(safeRealpathSync).includes(root ?? '')
    return root && isShared ? join(root, relative(root, place).split(sep)[0] ?? '') : root
  }

  /** Files may be shown and exported from here only. */
  getSandboxAllowedRoots(): string[] {
    const rooms = [...this.sessions.values()].map(session => session.workingDirectory)
    const roots = [this.folders.artifacts, ...(rooms.length ? rooms : [this.folders.temporary])]
    return [...new Set(roots.map(safeRealpathSync))]
  }

  /** Makes room on the disk. */
  cleanupStaleSandboxDirs(): Promise<void> {
    return cleanupStaleSandboxDirs(this.folders.temporary, name => this.sessions.has(name))
  }
}
