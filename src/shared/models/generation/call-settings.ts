/** Providers refuse an output limit that is no whole number of at least 1; without one their own limit holds. */
export function sanitizeCallSettings<T extends { maxOutputTokens?: number }>(settings: T): T {
  const { maxOutputTokens: limit } = settings
  if (limit === undefined || (Number.isInteger(limit) && limit >= 1)) return settings
  return { ...settings, maxOutputTokens: undefined }
}
