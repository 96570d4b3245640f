import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { HOST } from './page-server'

/**
 * Opens a web or mail address with the system's default program. Whatever else a page names stays closed, and so do
 * addresses of the page itself, such as relative links in a reply: nobody but our window is answered there.
 */
export async function openOutside(url: string): Promise<void> {
  const { protocol, hostname, href } = new URL(url)
  if (!['http:', 'https:', 'mailto:'].includes(protocol)) throw new Error(`Not a web or mail address: ${url}`)
  if (hostname === HOST) throw new Error(`An address of the program itself: ${url}`)
  if (process.env.PARLANE_OPENER) {
    await promisify(execFile)(process.env.PARLANE_OPENER, [href])
    return
  }
  const { default: open } = await import('open')
  await open(href)
}
