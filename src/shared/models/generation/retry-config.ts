/** The first retry comes after the first delay; each later one waits longer by the factor. */
export const RETRY_CONFIG = { MAX_ATTEMPTS: 5, INITIAL_DELAY_MS: 1000, BACKOFF_FACTOR: 2 } as const

export function isRetryableStatusCode(status: number): boolean {
  return status === 429 || (status >= 500 && status <= 599)
}
