// Shows pages that a model has written, with their scripts, styles and pictures, from an address on this machine.
import { once } from 'node:events'
import { createReadStream } from 'node:fs'
import { lstat, readFile, realpath, stat } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { dirname, extname, join, relative, sep } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { Sandbox } from '../sandbox'

const HOST = '127.0.0.1'
const PREFIX = '/sandbox/'
const isPage = (path: string) => /\.html?$/i.test(path)

type PreviewReply = { success: true; url: string } | { success: false; error: string }

export class PreviewServer {
  private server: Promise<Server> | undefined
  /** The folder from which each page was shown last: two chats may have pages of the same name. */
  private readonly roots = new Map<string, string>()
  private latestRoot: string | undefined

  constructor(private readonly sandbox: Sandbox) {}

  async createSandboxHtmlPreviewUrl(filePath: string): Promise<PreviewReply> {
    if ((await lstat(filePath)).isSymbolicLink()) return refuse('Access denied: symlinks not allowed')
    const page = await realpath(filePath)
    const root = this.sandbox.findChatFolder(page)
    if (!root) return refuse('Access denied: path outside sandbox directory')
    if (!isPage(page)) return refuse('Preview only supports HTML files')
    if (!(await stat(page)).isFile()) return refuse('File not found')
    const path = relative(root, page)
    const { port } = (await this.start()).address() as AddressInfo
    this.roots.set(path, root)
    this.latestRoot = root
    return { success: true, url: `http://${HOST}:${port}${PREFIX}${encodeRelativePath(path)}` }
  }

  async stop(): Promise<void> {
    const server = await this.server?.catch(() => undefined)
    server?.closeAllConnections()
    server?.close()
    this.server = undefined
  }

  private start(): Promise<Server> {
    this.server ??= this.listen().catch(error => {
      this.server = undefined
      throw error
    })
    return this.server
  }

  private async listen(): Promise<Server> {
    const server = createServer((request, response) => {
      this.answer(request, response).catch(() => {
        if (!response.headersSent) response.writeHead(404, { 'content-type': 'text/plain' })
        response.end('Not found')
      })
    })
    server.listen(0, HOST)
    await once(server, 'listening')
    server.unref()
    return server
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { port } = request.socket.address() as AddressInfo
    // Another name for this address would let any website read what is shown here.
    if (request.headers.host !== `${HOST}:${port}`) throw new Error('Another host')
    const { path, place } = await this.resolveRequest(request)
    response.setHeader('cache-control', 'no-store')
    response.setHeader('content-type', getMimeType(place))
    if (isPage(place)) response.end(rewriteRootRelativeRefs(await readFile(place, 'utf8'), dirname(path)))
    else await pipeline(createReadStream(place), response)
  }

  /** The file that is asked for, and its path below the folder of its page. */
  private async resolveRequest({ url = '/', headers }: IncomingMessage): Promise<{ path: string; place: string }> {
    const asked = new URL(url, `http://${HOST}`).pathname
    const from = headers.referer ? new URL(headers.referer).pathname : ''
    const referrer = from.startsWith(PREFIX) ? decodeUrlPath(from.slice(PREFIX.length)) : undefined
    if (asked.startsWith(PREFIX)) {
      const path = decodeUrlPath(asked.slice(PREFIX.length))
      return this.find([path], path, referrer)
    }
    if (referrer === undefined) throw new Error('Nobody knows where this belongs')
    // A picture that a style sheet names comes with the style sheet's address, which may lie below the page.
    const folders = [dirname(referrer)]
    while (folders.at(-1) !== '.') folders.push(dirname(folders.at(-1) ?? '.'))
    return this.find(
      folders.map(folder => join(folder, decodeUrlPath(asked))),
      undefined,
      referrer,
    )
  }

  private async find(paths: readonly string[], page: string | undefined, referrer: string | undefined) {
    const root = this.roots.get(page ?? '') ?? this.roots.get(referrer ?? '') ?? this.latestRoot
    if (!root) throw new Error('Nothing is shown')
    for (const path of paths) {
      const place = await realpath(join(root, path)).catch(() => undefined)
      const isShown = place && this.sandbox.findChatFolder(place) === root && (await stat(place)).isFile()
      if (isShown) return { path, place }
    }
    throw new Error('Not found')
  }
}

const refuse = (error: string) => ({ success: false, error }) as const

const encodeRelativePath = (path: string) => path.split(sep).filter(Boolean).map(encodeURIComponent).join('/')

const decodeUrlPath = (path: string) => path.split('/').filter(Boolean).map(decodeURIComponent).join(sep)

/** Pages are written for the root of a site. Here that is the folder of the page. */
export function rewriteRootRelativeRefs(page: string, folder: string): string {
  const prefix = folder === '.' ? PREFIX : `${PREFIX}${encodeRelativePath(folder)}/`
  return page
    .replace(/\b((?:src|href)=)(["'])\/([^/"'][^"']*)\2/gi, `$1$2${prefix}$3$2`)
    .replace(/\burl\(\s*(["']?)\/([^/"')][^"')]*)\1\s*\)/gi, `url($1${prefix}$2$1)`)
}

const getMimeType = (path: string) => MIME_TYPES.get(extname(path).toLowerCase()) ?? 'application/octet-stream'

const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['.html', 'text/html; charset=utf-8'],
  ['.htm', 'text/html; charset=utf-8'],
  ['.js', 'text/javascript; charset=utf-8'],
  ['.mjs', 'text/javascript; charset=utf-8'],
  ['.css', 'text/css; charset=utf-8'],
  ['.json', 'application/json; charset=utf-8'],
  ['.svg', 'image/svg+xml'],
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
  ['.ico', 'image/x-icon'],
  ['.woff', 'font/woff'],
  ['.woff2', 'font/woff2'],
])
