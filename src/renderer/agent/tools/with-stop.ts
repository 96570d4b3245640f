/** Stops the work of another process when people stop the reply; after that none begins. */
export async function withStop<Result>(
  signal: AbortSignal | undefined,
  stop: () => Promise<unknown>,
  run: () => Promise<Result>,
): Promise<Result> {
  signal?.throwIfAborted()
  const onAbort = () => void stop().catch(() => {}) // it may have ended
  signal?.addEventListener('abort', onAbort, { once: true })
  try {
    return await run()
  } finally {
    signal?.removeEventListener('abort', onAbort)
  }
}
