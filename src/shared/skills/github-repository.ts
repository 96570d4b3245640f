import { addresses } from '../addresses'

export interface Repository {
  owner: string
  repo: string
}

/** Finds the repository in an address on GitHub, of whatever form, or in "owner/repo". */
export function parseGitHubUrl(text: string): Repository | null {
  const host = new URL(addresses.githubSite).host.replaceAll('.', '\\.')
  const name = String.raw`([^/\s]+)/([^/\s?#]+?)(?:\.git)?(?=[/?#]|$)`
  const found = new RegExp(`${host}[:/]${name}`, 'i').exec(text.trim()) ?? new RegExp(`^${name}`).exec(text.trim())
  const [, owner, repo] = found ?? []
  return owner && repo ? { owner, repo } : null
}
