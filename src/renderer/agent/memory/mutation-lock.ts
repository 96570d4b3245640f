type Lock = <Result>(task: () => Promise<Result>) => Promise<Result>

/** Runs the tasks that it is given one after the other. A failure is its caller's alone. */
export function createMutationLock(): Lock {
  let last: Promise<unknown> = Promise.resolve()
  return task => {
    const outcome = last.then(task, task)
    last = outcome.catch(() => {})
    return outcome
  }
}

export const withSoulLock = createMutationLock()
export const withMemoriesLock = createMutationLock()
export const withCopilotMemoriesLock = createMutationLock()

/** For what replaces all of the agent's memory at once. The task must take none of these locks itself. */
export const withAgentPersonaLocks: Lock = task =>
  withSoulLock(() => withMemoriesLock(() => withCopilotMemoriesLock(task)))
