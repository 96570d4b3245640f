/** The page of the settings that a location opens as a dialog over its own screen. */
export function getSettingsSearchParam(search: Readonly<Record<string, unknown>> | undefined): string | undefined {
  return readText(search?.settings)
}

export function readText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

/** What stands behind "?" in an address are texts, also when they look like numbers or records. */
export const searchOfTexts = {
  parseSearch: (search: string) => Object.fromEntries(new URLSearchParams(search)),
  stringifySearch(values: Readonly<Record<string, unknown>>) {
    const texts = Object.entries(values).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
    return texts.length ? `?${new URLSearchParams(texts)}` : ''
  },
}
