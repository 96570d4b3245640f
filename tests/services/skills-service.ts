// Stands in for where skills come from: repositories on GitHub, a marketplace that knows them, and the built-in skills of
// the hosted service.
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { createServer, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'

export type RepositoryFile = string | Uint8Array | { link: string } | { script: string }
/** Files by their paths. */
export type Repository = Record<string, RepositoryFile>

export interface BuiltinSkill {
  name: string
  hash: string
  [field: string]: unknown
}

export interface MarketplaceSkill {
  name: string
  /** The repository, as "owner/name". */
  source: string
  [field: string]: unknown
}

export interface SkillsService {
  origin: string
  /** All addresses for the program's environment. */
  env: Record<string, string>
  /** By "owner/name". Tests change them as they like. */
  repositories: Record<string, Repository>
  builtin: BuiltinSkill[]
  /** A search finds those whose name or description has the text. */
  marketplace: MarketplaceSkill[]
  /** The addresses that were asked, the oldest first. */
  requests: string[]
  /** Refuses a request with a status, or answers it with a text. */
  interfere: (path: string) => number | string | undefined | Promise<number | string | undefined>
  close(): Promise<void>
}

export async function startSkillsService(repositories: Record<string, Repository> = {}): Promise<SkillsService> {
  const server = createServer(async ({ url = '/' }, response) => {
    service.requests.push(url)
    const answer = await service.interfere(url)
    if (typeof answer === 'number') return response.writeHead(answer).end('{}')
    if (typeof answer === 'string') return response.end(answer)
    const { pathname, searchParams } = new URL(url, 'http://localhost')
    const [first, ...rest] = pathname.slice(1).split('/').map(decodeURIComponent)
    if (first === 'api' && rest[0] === 'builtin_skills')
      answerBuiltin(response, service.builtin, rest[1], searchParams.get('lang'))
    else if (first === 'api') answerSearch(response, service.marketplace, searchParams)
    else if (first === 'repos') answerListing(response, service.repositories[rest.slice(0, 2).join('/')], rest.slice(2))
    else answerFile(response, service.repositories[`${first}/${rest[0]}`]?.[rest.slice(2).join('/')])
  })
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const service: SkillsService = {
    origin,
    env: {
      PARLANE_API_ORIGIN: origin,
      PARLANE_GITHUB_API_ORIGIN: origin,
      PARLANE_GITHUB_RAW_ORIGIN: origin,
      PARLANE_SKILLS_MARKETPLACE_ORIGIN: origin,
    },
    repositories,
    builtin: [],
    marketplace: [],
    requests: [],
    interfere: () => undefined,
    async close() {
      server.closeAllConnections()
      server.close()
      await once(server, 'close')
    },
  }
  return service
}

/** A body may tell its language: "{lang}". */
function answerBuiltin(
  response: ServerResponse,
  skills: BuiltinSkill[],
  name: string | undefined,
  lang: string | null,
) {
  const inLanguage = (skill: BuiltinSkill) => JSON.parse(JSON.stringify(skill).replaceAll('{lang}', lang ?? 'en'))
  if (name === undefined)
    return sendJson(response, {
      data: skills.map(inLanguage).map(({ name, hash, version }) => ({ name, hash, version })),
    })
  const skill = skills.find(skill => skill.name === name)
  sendJson(response, skill && { data: inLanguage(skill) })
}

function answerSearch(response: ServerResponse, skills: MarketplaceSkill[], asked: URLSearchParams) {
  const text = asked.get('q')?.toLowerCase() ?? ''
  const found = skills.filter(({ name, description }) => `${name} ${description}`.toLowerCase().includes(text))
  sendJson(response, { skills: found.slice(0, Number(asked.get('limit'))) })
}

function answerListing(response: ServerResponse, repository: Repository | undefined, [kind, ...path]: string[]) {
  if (!repository) return sendJson(response, undefined)
  if (kind === 'commits') return sendJson(response, [{ sha: hashFolder(repository, '') }])
  if (kind === 'git')
    return sendJson(response, { sha: hashFolder(repository, ''), tree: listTree(repository), truncated: false })
  const folder = path
    .filter(Boolean)
    .map(name => `${name}/`)
    .join('')
  const entries = listTree(repository)
    .filter(entry => entry.path.startsWith(folder) && !entry.path.slice(folder.length).includes('/'))
    .map(({ path, type, mode, size }) => {
      const kind = mode === LINK ? 'symlink' : type === 'tree' ? 'dir' : 'file'
      return { name: path.slice(folder.length), path, type: kind, size }
    })
  sendJson(response, entries.length ? entries : undefined)
}

const LINK = '120000'

function listTree(repository: Repository) {
  const paths = Object.keys(repository)
  const folders = new Set(paths.flatMap(path => [...path.matchAll(/\//g)].map(({ index }) => path.slice(0, index))))
  return [
    ...[...folders].map(path => {
      return { path, type: 'tree', mode: '040000', sha: hashFolder(repository, `${path}/`), size: undefined }
    }),
    ...Object.entries(repository).map(([path, file]) => {
      const mode =
        typeof file === 'object' && 'link' in file
          ? LINK
          : typeof file === 'object' && 'script' in file
            ? '100755'
            : '100644'
      return { path, type: 'blob', mode, sha: hash(contentOf(file)), size: contentOf(file).length }
    }),
  ]
}

function answerFile(response: ServerResponse, file: RepositoryFile | undefined) {
  if (file === undefined) response.writeHead(404).end('404: Not Found')
  else response.end(contentOf(file))
}

function contentOf(file: RepositoryFile): Buffer {
  if (typeof file === 'string' || file instanceof Uint8Array) return Buffer.from(file)
  return Buffer.from('link' in file ? file.link : file.script)
}

const hash = (bytes: Uint8Array | string) => createHash('sha1').update(bytes).digest('hex')

/** Changes with every file in it, as Git's ids do. */
function hashFolder(repository: Repository, folder: string): string {
  const files = Object.entries(repository).filter(([path]) => path.startsWith(folder))
  return hash(files.map(([path, file]) => `${path} ${hash(contentOf(file))}`).join('\n'))
}

function sendJson(response: ServerResponse, body: unknown) {
  response.writeHead(body === undefined ? 404 : 200, { 'content-type': 'application/json' })
  response.end(JSON.stringify(body ?? { message: 'Not Found' }))
}
