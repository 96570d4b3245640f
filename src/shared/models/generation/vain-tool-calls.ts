// Models get stuck: they call a tool that doesn't exist, or the same failing ones, and after each refusal once more.
// Nothing else would end that, and every round costs the user a request.

const MOST_VAIN_ROUNDS = 5
/** Repetitions are looked for among so many rounds. */
const REMEMBERED_ROUNDS = 2 * MOST_VAIN_ROUNDS

interface Item {
  readonly type: string
  readonly toolCallId?: string
  readonly toolName?: string
  readonly input?: unknown
  /** There is no such tool, or it takes no such input. */
  readonly invalid?: boolean
}

/** The name of the tool on which the last rounds were wasted, or nothing while there is hope. */
export function findVainToolCall(steps: readonly { readonly content: readonly Item[] }[]): string | undefined {
  const failures = new Set<string>()
  let vainRounds = 0
  for (const { content } of steps.slice(-REMEMBERED_ROUNDS)) {
    const failedIds = new Set(content.filter(({ type }) => type === 'tool-error').map(({ toolCallId }) => toolCallId))
    const calls = content.filter(isCall)
    const failed = calls.filter(({ toolCallId }) => failedIds.has(toolCallId))
    const isVain = failed.length === calls.length && failed.every(call => call.invalid || failures.has(describe(call)))
    vainRounds = isVain ? vainRounds + 1 : 0
    for (const call of failed) failures.add(describe(call))
  }
  return vainRounds >= MOST_VAIN_ROUNDS ? steps.at(-1)?.content.find(isCall)?.toolName : undefined
}

const isCall = ({ type }: Item) => type === 'tool-call'
const describe = ({ toolName, input }: Item) => JSON.stringify([toolName, input])
