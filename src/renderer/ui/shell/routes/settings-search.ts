/** The page of the settings that a location opens as a dialog over its own screen. */
export function getSettingsSearchParam(search: Readonly<Record<string, unknown>> | undefined): string | undefined {
  const value = search?.settings
  return typeof value === 'string' ? value : undefined
}
