/*
 * Answers the requests about skills and looks after their folder from start to stop. Requests with
 * arguments pass a schema first, and most then go to one Skills object, which is loaded at the
 * first need and shares the built-in skills and the folder with this service. Starting first ends
 * interrupted changes, then sets a timer for a first sync of the built-in skills. When a sync
 * changes something, the Skills object is told to forget what it holds.
 */
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { once } from 'es-toolkit'
import { z } from 'zod'
import { MarketplaceSkillEntrySchema } from '../../../shared/skills/skills'
import { checked } from '../../door/door'
import type { Service, ServiceParts } from '../../door/services'
import { getLogger } from '../../logging/logger'
import { findWorkingFolder, getSandboxFolders } from '../sandbox/sandbox-folders'
import { BuiltinSkills } from './builtin/builtin-skills'
import { SkillRoot } from './skill-root'

/** The hosted service is asked when the window has long been there: the request would hold up its start. */
const FIRST_SYNC_DELAY_MS = 5000
const log = getLogger('skills')

const Name = z.string()
const InRepository = z.object({ owner: z.string(), repo: z.string(), skillPath: z.string() })
const InSandbox = z.object({
  sandboxPath: z.string(),
  sessionId: z.string(),
  sourceInfo: z.string().optional(),
  allowed: z.string().optional(),
})

export function createSkillsService({ userData, shell, send }: ServiceParts): Service {
  const builtin = new BuiltinSkills(userData)
  // With true, a replaced skill that has no source.json is kept under another name instead of
  // being removed.
  const root = new SkillRoot(join(userData, 'skills'), true)
  /** Brings a package that takes long to load. */
  const getSkills = once(async () => {
    // What once keeps is the promise, so requests that arrive during the import wait for the same
    // object.
    const { Skills } = await import('./skills')
    return new Skills(builtin, root)
  })
  const syncFirst = async () => {
    // Without a change this ends before getSkills(), so the package isn't loaded just to forget.
    if (!(await builtin.syncBuiltinSkills())) return
    ;(await getSkills()).forget()
    send('skills:builtin-updated')
  }
  let firstSync: NodeJS.Timeout | undefined
  return {
    name: 'skills',
    answers: {
      'skills:discover': async () => (await getSkills()).discover(),
      'skills:load': checked(Name, async (_, name) => (await getSkills()).load(name)),
      'skills:find-gone': checked(z.array(Name), async (_, names) => (await getSkills()).findGone(names)),
      'skills:open-directory': async () => {
        try {
          // The folder may not exist before the first install. The mode applies to folders made
          // here, not to one that is already there.
          await mkdir(root.path, { recursive: true, mode: 0o700 })
          await shell.openFolder(root.path)
          return { success: true }
        } catch (error) {
          log.error('The folder of skills could not be opened:', error)
          return { success: false, error: error instanceof Error ? error.message : 'Unknown error' }
        }
      },
      'skills:scan-repo': checked(z.string(), z.string(), async (_, owner, repo) =>
        (await getSkills()).scanRepo({ owner, repo }),
      ),
      'skills:install': checked(InRepository, async (_, skill) => (await getSkills()).install(skill)),
      'skills:install-marketplace': checked(MarketplaceSkillEntrySchema, async (_, skill) =>
        (await getSkills()).installMarketplaceSkill(skill),
      ),
      'skills:install-from-sandbox': checked(InSandbox, async (_, { sessionId, ...skill }) => {
        // The folder is looked up from the session's id, which is itself not passed on.
        const workingDirectory = findWorkingFolder(getSandboxFolders(userData), sessionId)
        return (await getSkills()).installFromSandbox({ ...skill, workingDirectory })
      }),
      'skills:delete': checked(Name, async (_, name) => (await getSkills()).delete(name)),
      'skills:check-update': checked(Name, async (_, name) => (await getSkills()).checkForUpdate(name)),
      'skills:sync-builtin': checked(z.string().nullable(), async (_, language) => {
        const changed = await builtin.syncBuiltinSkills(language ?? undefined)
        if (changed) (await getSkills()).forget()
        return { changed }
      }),
    },
    async start() {
      // Recovery removes each .tmp- folder, even one that an install is still filling, so it has
      // to end before skills are installed or deleted.
      await Promise.all([builtin.start(), root.recover()])
      // Nobody awaits this sync, so its errors are caught here; otherwise they would be unhandled
      // rejections.
      firstSync = setTimeout(() => {
        syncFirst().catch(error => log.warn('initial builtin skills sync failed', error))
      }, FIRST_SYNC_DELAY_MS)
    },
    // Harmless before the timer is set. A sync that has already begun runs on.
    stop: () => clearTimeout(firstSync),
  }
}
