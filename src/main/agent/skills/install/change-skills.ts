// What people do with skills that are installed: look for newer ones, and delete.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { parseGitHubUrl } from '../../../../shared/skills/github-repository'
import { isValidSkillName, type SkillUpdateCheck } from '../../../../shared/skills/skills'
import { getLogger } from '../../../logging/logger'
import { readSkillSource } from '../discover-skills'
import type { SkillRoot } from '../skill-root'
import { fetchRepoTree, findTreeSha, getLatestCommitHash } from './github'

const log = getLogger('skills:installer')

/** Only skills of the user. */
export async function deleteSkill(root: SkillRoot, name: string): Promise<{ success: boolean; error?: string }> {
  // The name becomes part of a path, so it is checked before the join: "../pdf" ends here and is
  // never looked up on disk.
  if (!isValidSkillName(name)) return { success: false, error: 'Invalid skill name' }
  if (!existsSync(join(root.path, name))) return { success: false, error: `Skill "${name}" not found` }
  try {
    await root.delete(name)
    return { success: true }
  } catch (error) {
    log.error(`Failed to delete the skill ${name}:`, error)
    return { success: false, error: error instanceof Error ? error.message : 'Unknown error' }
  }
}

/**
 * A failure comes back as hasUpdate false together with an error, so a caller has to look at the
 * error before taking false for "up to date".
 */
export async function checkForUpdates(root: SkillRoot, name: string): Promise<SkillUpdateCheck> {
  const fail = (error: string) => ({ hasUpdate: false, error })
  if (!isValidSkillName(name)) return fail('Invalid skill name')
  const source = readSkillSource(join(root.path, name))
  if (!source) return fail('No source.json found for this skill')
  if (!source.repo) return fail('Skill has no repository information')
  const repository = parseGitHubUrl(source.repo)
  if (!repository) return fail(`Invalid repo format: ${source.repo}`)
  try {
    const { treeSha, commitHash, skillPath = '' } = source
    // The treeSha belongs to the skill's own folder, so a commit elsewhere in the repository is no
    // update. A source without a skillPath means the whole repository.
    if (treeSha) {
      const tree = await fetchRepoTree(repository)
      const latest = tree && findTreeSha(tree, skillPath)
      // Ends here both when there is no whole listing and when the folder is gone from it.
      if (!latest) return fail('Could not fetch latest skill tree')
      return { hasUpdate: latest !== treeSha, currentHash: treeSha, latestHash: latest }
    }
    const latest = await getLatestCommitHash(repository)
    if (!latest) return fail('Could not fetch latest commit hash')
    // Commits are compared for the whole repository, so one that never touched the skill counts
    // too. Without a noted commitHash there is nothing to compare, and the answer is false.
    return { hasUpdate: commitHash !== undefined && commitHash !== latest, currentHash: commitHash, latestHash: latest }
  } catch (error) {
    log.warn(`No newer version of ${name} could be looked for:`, error)
    return fail(error instanceof Error ? error.message : 'Unknown error')
  }
}
