// The main process's side of the bridge: what the page asks is checked here, once, before a service sees it.
import type { z } from 'zod'
import type { ChannelName, Channels, Handlers, HarmlessChannel } from '../../shared/channels/channels'
import type { Shell, ShellWindow } from '../desktop/shell/shell'

/**
 * The channels of a service, each with the function that answers.
 * The compiler wants `checked` around it wherever wrong arguments could do harm.
 */
export type Answers = { [Name in ChannelName]?: Answer<Name> }

type Answer<Name extends ChannelName> = Name extends HarmlessChannel
  ? Handlers<ShellWindow>[Name]
  : Parameters<Channels[Name]> extends []
    ? Handlers<ShellWindow>[Name]
    : Checked<Parameters<Channels[Name]>, ReturnType<Channels[Name]>>

export interface Checked<Arguments extends unknown[], Result> {
  /** One for each argument. */
  schemas: { [Index in keyof Arguments]: z.ZodType<unknown, Arguments[Index]> }
  run(window: ShellWindow, ...values: never[]): Result | Promise<Result>
}

type Inputs<Schemas extends z.ZodType[]> = { [Index in keyof Schemas]: z.input<Schemas[Index]> }
type Outputs<Schemas extends z.ZodType[]> = { [Index in keyof Schemas]: z.output<Schemas[Index]> }

/** Takes a schema for each argument and then the function that answers, which gets what the schemas make of them. */
export function checked<Schemas extends z.ZodType[], Result>(
  ...parts: [...Schemas, run: (window: ShellWindow, ...values: Outputs<Schemas>) => Result | Promise<Result>]
): Checked<Inputs<Schemas>, Result> {
  // Only their places tell them apart.
  return { schemas: parts.slice(0, -1), run: parts.at(-1) } as unknown as Checked<Inputs<Schemas>, Result>
}

type Run = (window: ShellWindow, ...values: unknown[]) => unknown

/** Opens the channels. They answer nothing before `started` is over, and fail with it. */
export function openChannels(shell: Pick<Shell, 'handle'>, answers: Answers, started?: Promise<void>): void {
  for (const [name, answer] of Object.entries(answers)) {
    const { schemas, run } = typeof answer === 'function' ? { schemas: null, run: answer } : answer
    const take: Run = (window, ...args) => (run as Run)(window, ...(schemas ? check(name, schemas, args) : args))
    const wait: Run = async (window, ...args) => {
      const { pageGone } = window
      await started
      pageGone.throwIfAborted()
      return take(window, ...args)
    }
    shell.handle(name as ChannelName, (started ? wait : take) as Handlers<ShellWindow>[ChannelName])
  }
}

function check(channel: string, schemas: z.ZodType[], args: unknown[]): unknown[] {
  return schemas.map((schema, index) => {
    const { success, data, error } = schema.safeParse(args[index])
    if (success) return data
    const problems = error.issues.map(({ path, message }) => [path.join('.'), message].filter(Boolean).join(': '))
    throw new TypeError(`${channel} refuses argument ${index + 1}: ${problems.join('; ')}`)
  })
}
