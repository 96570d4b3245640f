export type RealTheme = 'light' | 'dark'

/** A script in the page's head reads the same entry, so that the first picture has the right colours. */
const KEY = 'initial-theme'

export function readInitialTheme(): RealTheme {
  try {
    return localStorage.getItem(KEY) === 'dark' ? 'dark' : 'light'
  } catch {
    return 'light' // No storage: the theme follows from the settings a moment later.
  }
}

/** False in a new local storage: each start writes the theme. */
export const hasInitialTheme = () => localStorage.getItem(KEY) !== null

export function writeInitialTheme(theme: RealTheme): void {
  try {
    localStorage.setItem(KEY, theme)
  } catch {
    // A full storage costs the right colours of the next first picture, nothing else.
  }
}
