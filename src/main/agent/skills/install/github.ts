// Reads public repositories on GitHub. Without a key it answers 60 listings an hour, so what was read is kept for a while.
import { LRUCache } from 'lru-cache'
import { z } from 'zod'
import { addresses } from '../../../../shared/addresses'
import { boundedAnswer } from '../../../../shared/requests/bounded-answer'
import type { Repository } from '../../../../shared/skills/github-repository'
import { getLogger } from '../../../logging/logger'
import { request } from '../../../network/network'

const CACHE_TTL_MS = 300_000
const CACHE_BYTES = 32 * 1024 * 1024
const REQUEST_TIMEOUT_MS = 30_000
const MAX_RESPONSE_BYTES = 50 * 1024 * 1024
const USER_AGENT = 'parlane-app'
const log = getLogger('skills:github-fetcher')

/**
 * Carries the status beside the message, because callers decide by it: 404 can mean an empty
 * folder, while 403 and 429 end the attempt through isRefusal.
 */
export class GitHubApiError extends Error {
  override readonly name = 'GitHubApiError'
  constructor(
    message: string,
    readonly statusCode: number,
  ) {
    super(message)
  }
}

/** Also a private one: GitHub makes no difference. */
class NoRepositoryError extends Error {
  override readonly name = 'NoRepositoryError'
  constructor({ owner, repo }: Repository) {
    super(`GitHub has no public repository ${owner}/${repo}.`)
  }
}

/** Another way to the same data would only be refused too. */
export const isRefusal = (error: unknown) =>
  error instanceof NoRepositoryError || (error instanceof GitHubApiError && [403, 429].includes(error.statusCode))

// What a repository has

const TreeSchema = z.object({
  sha: z.string(),
  tree: z.array(
    z.object({ path: z.string(), type: z.string(), mode: z.string(), sha: z.string(), size: z.number().optional() }),
  ),
  truncated: z.boolean().optional(),
})
export type RepositoryTree = z.infer<typeof TreeSchema>

/** Everything at once; null when GitHub gives only a part of it. */
export async function fetchRepoTree(repository: Repository): Promise<RepositoryTree | null> {
  // Only a 404 for the whole tree is taken to mean that the repository itself is missing. As a
  // NoRepositoryError it counts as a refusal, so the installer does not go on to ask folder by
  // folder.
  const listing = await fetchListing(repository, 'git/trees/HEAD?recursive=1').catch(error => {
    throw error instanceof GitHubApiError && error.statusCode === 404 ? new NoRepositoryError(repository) : error
  })
  const { success, data } = TreeSchema.safeParse(listing)
  // A listing that was cut short is as useless as one of the wrong shape, since files would be
  // missing without notice. Both give null, which sends the installer to fetchRepoContents; failed
  // requests throw instead.
  if (success && !data.truncated) return data
  const problem = success ? 'Tree listing truncated for' : 'Unexpected tree response shape for'
  log.warn(`${problem} ${repository.owner}/${repository.repo}`)
  return null
}

/** Git's id of a folder, which changes with whatever lies in it. */
export function findTreeSha({ sha, tree }: RepositoryTree, folder: string): string | undefined {
  // The empty folder is the repository itself, whose id stands at the top of the listing. Other
  // folders must match exactly, so "pdf" is found but "pdf/" is not.
  return folder ? tree.find(({ type, path }) => type === 'tree' && path === folder)?.sha : sha
}

const EntrySchema = z.object({ name: z.string(), path: z.string(), type: z.string(), size: z.number().default(0) })
type RepositoryEntry = z.infer<typeof EntrySchema>

/** One folder; empty when there is none. */
export async function fetchRepoContents(repository: Repository, folder: string): Promise<RepositoryEntry[]> {
  try {
    const listing = await fetchListing(repository, `contents/${encodePath(folder)}`)
    // GitHub answers with a single object instead of a list when the path is a file, so that one
    // is wrapped to give callers one shape.
    return z.array(EntrySchema).parse(Array.isArray(listing) ? listing : [listing])
  } catch (error) {
    if (error instanceof GitHubApiError && error.statusCode === 404) return []
    throw error
  }
}

/** Null when it can't be found out. */
export async function getLatestCommitHash(repository: Repository): Promise<string | null> {
  try {
    const listing = await fetchListing(repository, 'commits?path=.&per_page=1')
    return z.array(z.object({ sha: z.string() })).parse(listing)[0]?.sha ?? null
  } catch (error) {
    log.warn(`The latest commit of ${repository.owner}/${repository.repo} is unknown:`, error)
    return null
  }
}

/**
 * Gives the bytes as they are and keeps nothing in the cache. Installing relies on this, because
 * turning a picture into text and back would change it.
 */
export function fetchFile({ owner, repo }: Repository, path: string): Promise<Buffer> {
  const address = `${addresses.githubRawOrigin}/${encodePath(`${owner}/${repo}/HEAD/${path}`)}`
  return fetchBytes(address, {}, status => new GitHubApiError(`Failed to fetch file: ${path}`, status))
}

/** For files that are soon read again. */
export const fetchFileContent = (repository: Repository, path: string): Promise<string> =>
  readThroughCache(`${repository.owner}/${repository.repo}/${path}`, () => fetchFile(repository, path))

// Requests

const cache = new LRUCache<string, string>({
  ttl: CACHE_TTL_MS,
  maxSize: CACHE_BYTES,
  // The cache refuses a size of 0, so the added 1 lets an empty file be kept: "" counts as 1.
  sizeCalculation: text => text.length + 1,
})

export const clearGitHubCache = () => cache.clear()

/**
 * Stores a text only after read has succeeded, so a failed request is made again the next time.
 * The comparison with undefined matters because an empty text is a valid hit.
 */
async function readThroughCache(key: string, read: () => Promise<Buffer>): Promise<string> {
  const known = cache.get(key)
  if (known !== undefined) return known
  const text = (await read()).toString()
  cache.set(key, text)
  return text
}

async function fetchListing({ owner, repo }: Repository, listing: string): Promise<unknown> {
  const address = `${addresses.githubApiOrigin}/repos/${encodePath(`${owner}/${repo}`)}/${listing}`
  const headers = { accept: 'application/vnd.github.v3+json' }
  // The raw text is kept and parsed anew for each caller, so nobody can change an object that
  // another one holds. The full address is the key, which keeps different listings apart.
  const text = await readThroughCache(address, () =>
    fetchBytes(address, headers, (status, statusText) => {
      if (status === 404) return new GitHubApiError(`Not found: ${address}`, status)
      if (status === 403) return new GitHubApiError('GitHub API rate limit exceeded. Try again later.', status)
      return new GitHubApiError(`GitHub API error: ${status} ${statusText}`, status)
    }),
  )
  return JSON.parse(text)
}

async function fetchBytes(
  address: string,
  headers: Record<string, string>,
  toError: (status: number, statusText: string) => Error,
): Promise<Buffer> {
  const signal = AbortSignal.timeout(REQUEST_TIMEOUT_MS)
  const response = await request(address, { headers: { 'user-agent': USER_AGENT, ...headers }, signal }).catch(
    cause => {
      throw new Error('GitHub could not be reached. Please check your network.', { cause }) // Node says only "fetch failed".
    },
  )
  if (!response.ok) {
    // An answer that nobody reads can keep its connection busy, so the body is dropped before the
    // error is thrown.
    await response.body?.cancel()
    throw toError(response.status, response.statusText)
  }
  return Buffer.from(await boundedAnswer(response, MAX_RESPONSE_BYTES).arrayBuffer())
}

/** An address would resolve "..", and lead to other people's repositories. */
function encodePath(path: string): string {
  const names = path === '' ? [] : path.split('/')
  // Empty names are refused as well, so "a//b" and "/a" throw, while "" alone is the top folder
  // and stays "". Other names are encoded one by one: "skills/c# tools" becomes
  // "skills/c%23%20tools", where a bare # would cut the address off.
  if (names.some(name => ['', '.', '..'].includes(name))) throw new Error(`Not a path of a repository: ${path}`)
  return names.map(encodeURIComponent).join('/')
}
