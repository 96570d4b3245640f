/** Opens a page of the settings by its path, such as "/provider"; without one their first page. */
type NavigateToSettings = (path?: string) => void

let navigate: NavigateToSettings | undefined

/** The way to the settings, for code below the screens. Before there are any it leads nowhere. */
export const settingsNavigation = {
  navigateToSettings: (path?: string) => navigate?.(path),
}

/** The route tree hands in how it gets there. */
export function registerSettingsNavigation(open: NavigateToSettings): () => void {
  navigate = open
  return () => {
    if (navigate === open) navigate = undefined
  }
}
