/** Makes a text of a file. */
export interface DocumentParser {
  parse(path: string, file: { filename: string; mimeType: string }, signal: AbortSignal): Promise<string>
}

/** Ends work that takes too long, and says so in words that people can read. */
export async function limitTime<Result>(
  what: string,
  seconds: number,
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const limit = AbortSignal.timeout(seconds * 1000)
  try {
    return await work(AbortSignal.any([signal, limit]))
  } catch (error) {
    if (limit.aborted && !signal.aborted) throw new Error(`${what} timed out after ${seconds} seconds`)
    throw error
  }
}
