// Shows pages that a model has written, with their scripts, styles and pictures, from an address on this machine.
import { randomBytes, randomInt } from 'node:crypto'
import { once } from 'node:events'
import { lstat, realpath, stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { getContentType } from '../../../../shared/files/media-types'
import { withFileOfRoom } from '../read-from-room'
import type { Sandbox } from '../sandbox'
import { isPage, LARGEST_PAGE } from './files-of-page'

const USUAL_HOST = '127.0.0.1'

interface ChatPages {
  /** The folder of the chat. */
  root: string
  /** With a secret: the commands of other chats reach this machine's addresses too, and would find a page by its name. */
  prefix: string
  server: Server
}

type PreviewReply = { success: true; url: string } | { success: false; error: string }

export class PreviewServer {
  /** By the folder of the chat. Each has an address of its own, as pages of one address can read each other's files. */
  private readonly chats = new Map<string, Promise<ChatPages>>()

  constructor(private readonly sandbox: Sandbox) {}

  async createSandboxHtmlPreviewUrl(filePath: string): Promise<PreviewReply> {
    if ((await lstat(filePath)).isSymbolicLink()) return refuse('Access denied: symlinks not allowed')
    const page = await realpath(filePath)
    const root = this.sandbox.findChatFolder(page)
    if (!root) return refuse('Access denied: path outside sandbox directory')
    if (!isPage(page)) return refuse('Preview only supports HTML files')
    if (!(await stat(page)).isFile()) return refuse('File not found')
    const { server, prefix } = await this.start(root)
    const { address, port } = server.address() as AddressInfo
    return { success: true, url: `http://${address}:${port}${prefix}${encodeRelativePath(relative(root, page))}` }
  }

  async stop(): Promise<void> {
    const chats = await Promise.allSettled(this.chats.values())
    this.chats.clear()
    for (const started of chats) {
      if (started.status === 'rejected') continue
      started.value.server.closeAllConnections()
      started.value.server.close()
    }
  }

  private start(root: string): Promise<ChatPages> {
    const known = this.chats.get(root)
    if (known) return known
    const pages = this.listen(root)
    this.chats.set(root, pages)
    pages.catch(() => this.chats.delete(root))
    return pages
  }

  private async listen(root: string): Promise<ChatPages> {
    const prefix = `/sandbox/${randomBytes(16).toString('hex')}/`
    const server = createServer((request, response) => {
      this.answer({ root, prefix }, request, response).catch(() => {
        if (!response.headersSent) response.writeHead(404, { 'content-type': 'text/plain' })
        response.end('Not found')
      })
    })
    await listenAt(server, chooseHost()).catch(() => listenAt(server, USUAL_HOST))
    server.unref()
    return { root, prefix, server }
  }

  private async answer(
    { root, prefix }: Omit<ChatPages, 'server'>,
    request: IncomingMessage,
    response: ServerResponse,
  ): Promise<void> {
    const { localAddress, localPort } = request.socket
    // Another name for this address would let any website read what is shown here.
    if (request.headers.host !== `${localAddress}:${localPort}`) throw new Error('Another host')
    const isShown = (place: string) => this.sandbox.findChatFolder(place) === root
    for (const path of getPossiblePaths(request, prefix)) {
      const place = await realpath(join(root, path)).catch(() => undefined)
      if (!place || !isShown(place) || !(await stat(place)).isFile()) continue
      return withFileOfRoom(place, isShown, async file => {
        response.setHeader('cache-control', 'no-store')
        response.setHeader('content-type', getContentType(place))
        if (isPage(place) && (await file.stat()).size <= LARGEST_PAGE)
          response.end(rewriteRootRelativeRefs(await file.readFile('utf8'), dirname(path), prefix))
        else await pipeline(file.createReadStream({ autoClose: false }), response)
      })
    }
    throw new Error('Not found')
  }
}

/**
 * Browsers keep cookies by address, whatever the port, and send them wherever a page of the same address asks. So pages
 * that people open in their own browser don't share one with other programs of this machine, such as a notebook server.
 * macOS answers at the usual one only.
 */
const chooseHost = () =>
  process.platform === 'darwin' ? USUAL_HOST : `127.${randomInt(1, 255)}.${randomInt(256)}.${randomInt(1, 255)}`

async function listenAt(server: Server, host: string): Promise<void> {
  server.listen(0, host)
  await once(server, 'listening')
}

/** Where the file that is asked for may lie, below the folder of the chat. */
function getPossiblePaths({ url = '/', headers }: IncomingMessage, prefix: string): string[] {
  const asked = new URL(url, `http://${USUAL_HOST}`).pathname
  if (asked.startsWith(prefix)) return [decodeUrlPath(asked.slice(prefix.length))]
  const from = headers.referer ? new URL(headers.referer).pathname : ''
  if (!from.startsWith(prefix)) throw new Error('Nobody knows where this belongs')
  // A picture that a style sheet names comes with the style sheet's address, which may lie below the page.
  const folders = [dirname(decodeUrlPath(from.slice(prefix.length)))]
  for (let [folder = '.'] = folders; folder !== dirname(folder); folders.push(folder)) folder = dirname(folder)
  return folders.map(folder => join(folder, decodeUrlPath(asked)))
}

const refuse = (error: string) => ({ success: false, error }) as const

const encodeRelativePath = (path: string) => path.split(sep).filter(Boolean).map(encodeURIComponent).join('/')

const decodeUrlPath = (path: string) => path.split('/').filter(Boolean).map(decodeURIComponent).join(sep)

/**
 * Pages are written for the root of a site. Here that is the folder of the page. A pattern may look at each letter only
 * once, as a page can hold a million beginnings without an end.
 */
export function rewriteRootRelativeRefs(page: string, folder: string, prefix: string): string {
  const root = folder === '.' ? prefix : `${prefix}${encodeRelativePath(folder)}/`
  return page
    .replace(/\b((?:src|href)=)(["'])\/([^/"'][^"']*)\2/gi, `$1$2${root}$3$2`)
    .replace(/\burl\(\s*(["'])\/([^/"')][^"')]*)\1\s*\)/gi, `url($1${root}$2$1)`)
    .replace(/\burl\(\s*\/([^/\s"'()][^\s"'()]*)\s*\)/gi, `url(${root}$1)`)
}
