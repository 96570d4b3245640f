import { isEqual } from 'es-toolkit'
import type { TextEdit } from '../../../shared/files/tool-requests'
import type {
  ExecCodeRequest,
  InitSandboxReply,
  RunCommandRequest,
  SeedBlobsRequest,
} from '../../../shared/sandbox/requests'
import { platform } from '../../platform/desktop/platform'

export const DEFAULT_EXEC_TIMEOUT = 120_000

/** What a sandbox was made for. */
interface Binding {
  sessionId: string
  workingDirectories: readonly string[]
}

/**
 * The closed room of one chat, as tools see it. Each reply gets a provider of its own. Every operation but `init` is
 * meant for the chat that was bound last.
 */
export class LocalSandboxProvider {
  readonly type = 'local'
  private extraWritableDirs: readonly string[] = []
  private acceptedExtraWritableDirs: readonly string[] = []
  private binding: Binding | undefined
  private initialization: Promise<unknown> | undefined

  get sessionId(): string | undefined {
    return this.binding?.sessionId
  }

  /** Does nothing for a chat that has its room already. Tools that ask at once wait for the same one. */
  async init(sessionId: string): Promise<InitSandboxReply | { success: true }> {
    for (;;) {
      const wanted: Binding = { sessionId, workingDirectories: this.extraWritableDirs }
      if (isEqual(this.binding, wanted)) return { success: true }
      if (!this.initialization) {
        const initialization = this.bind(wanted)
        this.initialization = initialization
        return await initialization.finally(() => {
          this.initialization = undefined
        })
      }
      await this.initialization.catch(() => {})
    }
  }

  private async bind(wanted: Binding): Promise<InitSandboxReply> {
    this.unbind()
    const { sessionId, workingDirectories } = wanted
    const reply = await platform.sandboxInitTemp({ sessionId, workingDirectories: [...workingDirectories] })
    if (reply.success) {
      this.binding = wanted
      this.acceptedExtraWritableDirs = reply.acceptedWorkingDirectories
    }
    return reply
  }

  private unbind(): void {
    this.binding = undefined
    this.acceptedExtraWritableDirs = []
  }

  async reset(): Promise<void> {
    const { sessionId } = this
    this.unbind()
    await platform.sandboxReset({ sessionId })
  }

  getStatus() {
    return platform.sandboxStatus({ sessionId: this.sessionId })
  }

  /** Where the room of a chat lies, also before it is made. */
  async resolveWorkingDirectory(sessionId: string): Promise<string | undefined> {
    return (await platform.sandboxResolveWorkingDir(sessionId)).workingDirectory ?? undefined
  }

  /** Folders that people chose for the chat. They count from the next `init` on. */
  setExtraWritableDirs(directories: readonly string[]): void {
    this.extraWritableDirs = [...directories]
  }

  getExtraWritableDirs(): string[] {
    return [...this.extraWritableDirs]
  }

  getAcceptedExtraWritableDirs(): readonly string[] {
    return this.acceptedExtraWritableDirs
  }

  exec(request: Omit<ExecCodeRequest, 'sessionId'>) {
    return platform.sandboxExecCode({ timeout: DEFAULT_EXEC_TIMEOUT, ...request, sessionId: this.sessionId })
  }

  runCommand(request: Omit<RunCommandRequest, 'sessionId'>) {
    return platform.sandboxRunCommand({ timeout: DEFAULT_EXEC_TIMEOUT, ...request, sessionId: this.sessionId })
  }

  // Files of the room

  readFileOut(filePath: string, lines: { offset?: number; limit?: number } = {}) {
    return platform.sandboxRead({ ...lines, filePath, sessionId: this.sessionId })
  }

  writeFile(filePath: string, content: string) {
    return platform.sandboxWrite({ filePath, content, sessionId: this.sessionId })
  }

  /** All edits are made, or none. */
  editFile(filePath: string, edits: readonly TextEdit[]) {
    return platform.sandboxEdit({ filePath, edits: [...edits], sessionId: this.sessionId })
  }

  listFiles(dirPath: string) {
    return platform.sandboxLs({ dirPath, sessionId: this.sessionId })
  }

  search(request: { pattern: string; path?: string; regex?: boolean; include?: string }) {
    return platform.sandboxSearch({ ...request, sessionId: this.sessionId })
  }

  /** Attachments of the chat. */
  seedBlobsIn(items: SeedBlobsRequest['items']) {
    return platform.sandboxSeedBlobs({ items, sessionId: this.sessionId })
  }

  /** Keeps a file beyond the room. */
  async persistArtifact(sandboxPath: string) {
    const { sessionId } = this
    if (!sessionId) return { success: false as const, error: 'Sandbox persist not available' }
    return platform.sandboxPersistArtifact({ sandboxPath, sessionId })
  }

  checkAvailability() {
    return platform.sandboxCheckAvailability()
  }
}

export type SandboxProvider = LocalSandboxProvider

/** A new one for each reply. */
export function createSandboxProvider(): SandboxProvider {
  return new LocalSandboxProvider()
}
