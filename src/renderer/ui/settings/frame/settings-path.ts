const ROOT = '/settings'

/**
 * The full path of a settings page. It may be asked for in short: "provider", "/provider" and "/settings/provider" are
 * the same. A query stays with it.
 */
export function completeSettingsPath(path = ''): string {
  const rest = path.replace(/^\/?settings(?=[/?]|$)/, '').replace(/^\/+/, '')
  if (!rest) return ROOT
  return rest.startsWith('?') ? `${ROOT}${rest}` : `${ROOT}/${rest}`
}

export function withoutQuery(path: string): string {
  return path.split('?', 1)[0] ?? path
}

/** "general" in "/settings/general/fonts". */
export function getSectionKey(path: string): string | undefined {
  return path.split('/')[2] || undefined
}
