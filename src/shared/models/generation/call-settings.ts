/** Providers refuse an output limit that is no whole number of at least 1; without one their own limit holds. */
export function sanitizeCallSettings<T extends { maxOutputTokens?: number }>(settings: T): T {
  const { maxOutputTokens, ...rest } = settings
  if (maxOutputTokens === undefined || (Number.isInteger(maxOutputTokens) && maxOutputTokens >= 1)) return settings
  return rest as T
}
