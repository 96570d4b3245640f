import { addresses } from '../../../../../shared/addresses'
import type { Repository } from '../../../../../shared/skills/github-repository'

const host = new URL(addresses.githubSite).host.replaceAll('.', '\\.')
const ADDRESS = new RegExp(String.raw`^(?:https?://)?(?:www\.)?${host}/([\w.-]+)/([\w.-]+?)(?:\.git)?(?:/|$)`, 'i')

/** What people paste from the browser. Whoever types only "owner/repo" may mean a folder of this machine. */
export function readRepositoryAddress(text: string): Repository | null {
  const [, owner, repo] = ADDRESS.exec(text.trim()) ?? []
  return owner && repo ? { owner, repo } : null
}
