/*
 * Gives the path of the first browser that exists: the one named in the environment, or else the
 * first hit in a list of usual places for the platform. Only existence is checked; nothing is
 * started.
 */
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The installed browser that draws the window. */
export function findBrowser(): string {
  const named = process.env.PARLANE_BROWSER
  // A wrong name fails here instead of quietly falling back to another browser.
  if (named && !existsSync(named)) throw new Error(`PARLANE_BROWSER names ${named}, which is not there.`)
  const found = named || usualPlaces().find(path => existsSync(path))
  if (found) return found
  const advice = process.platform === 'linux' ? 'On Debian: apt install chromium. ' : ''
  throw new Error(
    `Parlane draws its window with Chromium, Google Chrome or Microsoft Edge, and none of them is installed. ${advice}` +
      'One in an unusual place can be named in PARLANE_BROWSER.',
  )
}

function usualPlaces(): string[] {
  const { env, platform } = process
  if (platform === 'darwin') {
    const folders = ['/Applications', join(env.HOME ?? '', 'Applications')]
    // The name outranks the folder: Chrome in the home folder comes before Edge in /Applications.
    return ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser'].flatMap(name =>
      folders.map(folder => join(folder, `${name}.app/Contents/MacOS`, name)),
    )
  }
  if (platform === 'win32') {
    // Any of these variables can be unset, and `join` throws on undefined.
    const folders = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      folder => folder !== undefined,
    )
    return ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe'].flatMap(path =>
      folders.map(folder => join(folder, path)),
    )
  }
  // The order of PATH counts only among places of the same name: chromium in its last folder still
  // precedes google-chrome in its first.
  const folders = (env.PATH ?? '').split(delimiter)
  return [
    'chromium',
    'chromium-browser',
    'google-chrome-stable',
    'google-chrome',
    'microsoft-edge-stable',
    'microsoft-edge',
    'brave-browser',
  ].flatMap(name => folders.map(folder => join(folder, name)))
}
