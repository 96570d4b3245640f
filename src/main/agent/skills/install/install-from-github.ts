/*
 * Gathers the files of one skill folder on GitHub, with a record of their origin, and hands both
 * to installPackage. The files come from one listing of the whole repository where possible, and
 * otherwise from a walk through the folders. Both ways yield paths relative to the skill and a
 * read function for each file, so listing downloads no contents. A refusal by GitHub ends the
 * attempt instead of starting the second way.
 */
import type { Repository } from '../../../../shared/skills/github-repository'
import type { SkillInstallResult, SkillSource } from '../../../../shared/skills/skills'
import { getLogger } from '../../../logging/logger'
import { SKILL_FILE } from '../skill-file'
import type { SkillRoot } from '../skill-root'
import { fetchFile, fetchRepoContents, fetchRepoTree, findTreeSha, getLatestCommitHash, isRefusal } from './github'
import { isOfPackage } from './scan-repository'
import { installPackage, type PackageFile } from './skill-package'

/**
 * The marketplace installer compares results with this exact text to decide whether to try the
 * next folder, so both must use this constant.
 */
export const NO_SKILL_FILE = 'No SKILL.md found in the specified path'
const log = getLogger('skills:installer')

export function installSkillFromGitHub(
  root: SkillRoot,
  repository: Repository,
  path: string,
  type: 'github' | 'marketplace' = 'github',
): Promise<SkillInstallResult> {
  return installPackage(root, async () => {
    // "/pdf/" becomes "pdf" and "/" becomes "". A slash left at the end would make the prefix
    // "pdf//", which matches no file.
    const skillPath = path.replace(/^\/+|\/+$/g, '')
    const { files, treeSha } = (await listFromTree(repository, skillPath)) ?? {
      files: await listFromContents(repository, skillPath),
      treeSha: undefined,
    }
    // Comes before any file is read, so a folder without a skill costs listings only.
    if (!files.some(file => file.path === SKILL_FILE)) throw new Error(NO_SKILL_FILE)
    // Without a treeSha the commit has to serve for later update checks. It is asked for only
    // then, as it costs another listing, and a commit that can't be found out does not stop the
    // installation.
    const source: SkillSource = {
      type,
      repo: `${repository.owner}/${repository.repo}`,
      skillPath: skillPath || undefined,
      treeSha,
      commitHash: treeSha ? undefined : ((await getLatestCommitHash(repository)) ?? undefined),
    }
    return { files, source }
  })
}

/** Git's mode of a link, which would arrive as a text, and of a file that can be started. */
const [LINK, EXECUTABLE] = ['120000', '100755']

/** Null when there is no whole listing. */
async function listFromTree(repository: Repository, skillPath: string) {
  const listing = await fetchRepoTree(repository).catch(error => {
    if (isRefusal(error)) throw error
    log.warn('Without the whole listing, the skill is read folder by folder:', error)
    return null
  })
  if (!listing) return null
  // The slash keeps neighbours out: "pdf/" does not match "pdf-forms/SKILL.md". For the whole
  // repository the prefix stays empty and every path starts with it.
  const prefix = skillPath && `${skillPath}/`
  const files = listing.tree
    .filter(({ path, type, mode }) => type === 'blob' && mode !== LINK && path.startsWith(prefix))
    .filter(({ path }) => skillPath || !isOfPackage(path))
    .map(({ path, mode, size = 0 }): PackageFile => {
      const read = () => fetchFile(repository, path)
      return { path: path.slice(prefix.length), size, isExecutable: mode === EXECUTABLE, read }
    })
  return { files, treeSha: findTreeSha(listing, skillPath) }
}

async function listFromContents(repository: Repository, skillPath: string): Promise<PackageFile[]> {
  const files: PackageFile[] = []
  const folders = [skillPath]
  // The list grows while it is walked: folders pushed below are visited by this same loop, level
  // by level, until none is left.
  for (const folder of folders) {
    const entries = await fetchRepoContents(repository, folder)
    // Each listing counts: without a skill no folder is entered.
    if (folder === skillPath && !entries.some(({ name, type }) => name === SKILL_FILE && type === 'file')) return []
    for (const { path, type, size } of entries) {
      if (type === 'dir') folders.push(path)
      if (type !== 'file') continue
      // Cuts off the folder and its slash: with "skills/pdf", "skills/pdf/references/a/b.md"
      // becomes "references/a/b.md".
      const name = skillPath ? path.slice(skillPath.length + 1) : path
      files.push({ path: name, size, isExecutable: false, read: () => fetchFile(repository, path) })
    }
  }
  return files
}
