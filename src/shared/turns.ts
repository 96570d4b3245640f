/** Runs the tasks that have one key in common one after the other. A failure is its caller's alone. */
export type TakeTurn = <Result>(key: string, task: () => Promise<Result>) => Promise<Result>

export function createTurns(): TakeTurn {
  const last = new Map<string, Promise<unknown>>()
  return async (key, task) => {
    const earlier = last.get(key)
    const running = earlier ? earlier.then(task, task) : task()
    last.set(key, running)
    try {
      return await running
    } finally {
      if (last.get(key) === running) last.delete(key)
    }
  }
}
