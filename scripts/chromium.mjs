// Finds an installed browser on the PATH, for the tests and for the make-ready script.
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge-stable']

/** The full path of a program, or undefined when it is not installed. */
export function findProgram(name) {
  return (process.env.PATH ?? '')
    .split(delimiter)
    .map(folder => join(folder, name))
    .find(path => existsSync(path))
}

export function findChromium() {
  if (process.env.PARLANE_BROWSER) return process.env.PARLANE_BROWSER
  for (const name of NAMES) {
    const path = findProgram(name)
    if (path) return path
  }
}
