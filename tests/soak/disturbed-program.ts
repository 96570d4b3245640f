// What the endurance tests have in common that disturb the program while somebody chats.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ChatPage } from '../app/chat-page'
import { type Program, startProgram } from '../app/program'
import { startModelService } from '../services/model-service'

/** The program over the same data, however often it ends. */
export class DisturbedProgram {
  private program: Program | undefined

  constructor(
    private readonly userData: string,
    private readonly modelOrigin: string,
  ) {}

  get page() {
    return this.running.page
  }

  get chat(): ChatPage {
    return new ChatPage(this.page)
  }

  async start(): Promise<void> {
    this.program = await startProgram({
      userData: this.userData,
      env: { PARLANE_ORVENNA_ORIGIN: this.modelOrigin },
    })
    await this.page.getByTestId('message-input').waitFor()
  }

  async closeAndStart(): Promise<void> {
    await this.running.stop()
    await this.start()
  }

  /** `alsoKill` ends what would outlive the main process. */
  async killAndStart(alsoKill: (userData: string) => void = () => {}): Promise<void> {
    alsoKill(this.userData)
    await this.running.kill()
    await this.start()
  }

  async end(): Promise<void> {
    await this.program?.stop()
  }

  private get running(): Program {
    if (!this.program) throw new Error('The program does not run')
    return this.program
  }
}

interface Rounds<Plan extends { disturbance: string }> {
  reply: NonNullable<Parameters<typeof startModelService>[0]>['reply']
  prepare?(program: DisturbedProgram): Promise<void>
  /** What happens in the round, drawn by lot. A failure tells it. */
  plan(round: number): Plan
  play(program: DisturbedProgram, plan: Plan): Promise<void>
}

export async function playRounds<Plan extends { disturbance: string }>(
  count: number,
  { reply, prepare, plan, play }: Rounds<Plan>,
): Promise<void> {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  const service = await startModelService({ reply })
  const program = new DisturbedProgram(userData, service.origin)
  const counts = new Map<string, number>()
  try {
    await program.start()
    await prepare?.(program)
    for (let round = 0; round < count; round++) {
      const planned = plan(round)
      try {
        await play(program, planned)
      } catch (error) {
        const shown = await program.chat.read().catch(() => 'nothing')
        throw new Error(`${JSON.stringify(planned)}\n${error}\nThe window shows ${JSON.stringify(shown, null, 1)}`)
      }
      counts.set(planned.disturbance, (counts.get(planned.disturbance) ?? 0) + 1)
    }
  } finally {
    await program.end()
    await service.close()
    rmSync(userData, { recursive: true, force: true, maxRetries: 20 })
  }
  console.log([...counts].map(([disturbance, times]) => `${disturbance}: ${times}`).join(', '))
}
