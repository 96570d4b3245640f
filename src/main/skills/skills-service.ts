/*
 * Answers the skills channels from a `Skills` object that is first loaded when somebody needs it,
 * and brings the built-in skills up to date a while after the start. Both handlers and the delayed
 * sync go through the same `once` getter, so they share one object and its remembered folders.
 * `start` arms the timer for the sync, and `stop` clears it.
 */
import { join } from 'node:path'
import { once } from 'es-toolkit'
import { z } from 'zod'
import { getLogger } from '../logging/logger'
import { checked } from '../startup/door'
import type { Service, ServiceParts } from '../startup/services'
import { BuiltinSkills } from './builtin/builtin-skills'
import { SkillRoot } from './skill-root'

/** The hosted service is asked when the window has long been there: the request would hold up its start. */
const FIRST_SYNC_DELAY_MS = 5000
const log = getLogger('skills')

export function createSkillsService({ userData, send }: ServiceParts): Service {
  const builtin = new BuiltinSkills(userData)
  const root = new SkillRoot(join(userData, 'skills'), true)
  /** Brings a package that takes long to load. */
  const getSkills = once(async () => {
    const { Skills } = await import('./skills')
    return new Skills(builtin, root.path)
  })
  const syncFirst = async () => {
    if (!(await builtin.syncBuiltinSkills())) return
    ;(await getSkills()).forget()
    // Sent after `forget`, so that a load prompted by this message looks the folders up anew.
    send('skills:builtin-updated')
  }
  let firstSync: NodeJS.Timeout | undefined
  return {
    name: 'skills',
    answers: {
      'skills:discover': async () => (await getSkills()).discover(),
      'skills:load': checked(z.string(), async (_, name) => (await getSkills()).load(name)),
    },
    async start() {
      await Promise.all([builtin.start(), root.recover()])
      // Armed only when both have succeeded: if either rejects, `start` rejects too and no sync
      // follows.
      firstSync = setTimeout(() => {
        syncFirst().catch(error => log.warn('initial builtin skills sync failed', error))
      }, FIRST_SYNC_DELAY_MS)
    },
    stop: () => clearTimeout(firstSync),
  }
}
