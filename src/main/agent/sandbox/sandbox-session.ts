import { runningCommands } from '../../commands/running-commands'
import { ConfinedShell } from './confine'
import type { Room } from './sandbox-folders'

/** The room of one chat. */
export class SandboxSession {
  readonly shell: ConfinedShell

  constructor(
    private readonly sessionId: string,
    readonly room: Room,
  ) {
    this.shell = new ConfinedShell(room)
  }

  get workingDirectory(): string {
    return this.room.workingDirectoryGrant.root
  }

  /** Does what people can stop, by its tool call or with all else in this room. */
  run<Result>(toolCallId: string | undefined, work: (signal: AbortSignal) => Promise<Result>): Promise<Result> {
    return runningCommands.run({ place: 'room', sessionId: this.sessionId, toolCallId }, work)
  }
}
