interface NavigationOptions {
  /** Takes the place of the current entry in the history. */
  replace?: boolean
}

/** Opens a route by its path, such as "/session/1". */
export type Navigate = (path: string, options?: NavigationOptions) => void

let current: Navigate | undefined

/** For code below the screens. Before there are any it leads nowhere. */
export const navigate: Navigate = (path, options) => current?.(path, options)

/** The route tree hands in how it gets there, and where that was. */
export function registerNavigation(open: Navigate, getPath = readAddress): () => void {
  current = open
  getCurrentPath = getPath
  return () => {
    if (current === open) current = undefined
  }
}

/** The path of the screen that is shown, also while the address names a dialog over it. */
export let getCurrentPath = readAddress

/** The routes stand behind the "#" of the address. */
function readAddress(): string {
  return location.hash.slice(1).split('?')[0] || '/'
}
