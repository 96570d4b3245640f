import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

/** Opens a web or mail address with the system's default program. Whatever else a page names stays closed. */
export async function openOutside(url: string): Promise<void> {
  const { protocol, href } = new URL(url)
  if (!['http:', 'https:', 'mailto:'].includes(protocol)) throw new Error(`Not a web or mail address: ${url}`)
  if (process.env.PARLANE_OPENER) {
    await promisify(execFile)(process.env.PARLANE_OPENER, [href])
    return
  }
  const { default: open } = await import('open')
  await open(href)
}
