/** Stops the work of another process when people stop the reply. */
export async function withStop<Result>(
  signal: AbortSignal | undefined,
  stop: () => Promise<unknown>,
  run: () => Promise<Result>,
): Promise<Result> {
  const onAbort = () => void stop().catch(() => {}) // it may have ended
  signal?.addEventListener('abort', onAbort, { once: true })
  try {
    return await run()
  } finally {
    signal?.removeEventListener('abort', onAbort)
  }
}
