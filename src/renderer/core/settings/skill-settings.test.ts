/*
 * Checks how a stored skill record is settled against the skills found on a machine, and how a
 * single skill is switched. Each case lays a few fields over the fresh defaults, so it shows only
 * what differs from them.
 */
import { expect, test } from 'vitest'
import { createDefaultSkillSettings, type SkillSettings } from '../../../shared/settings/settings'
import { settleSkills, switchSkill } from './skill-settings'

const fresh = createDefaultSkillSettings()
const builtin = (name: string) => ({ name, isBuiltin: true })
const found = [builtin('parlane-product-info'), builtin('data-analysis'), builtin('loftwell')]

test.each<[string, Partial<SkillSettings>, gone: string[], enabled: string[]]>([
  ['leaves a default off that was switched off', { enabledSkillNames: ['pdf'] }, [], ['pdf']],
  [
    'switches on a default that came with an update, after people’s own choice',
    { enabledSkillNames: ['pdf'], appliedDefaultBuiltinSkillNames: ['parlane-product-info'] },
    [],
    ['pdf', 'loftwell'],
  ],
  [
    'switches on all defaults the first time',
    { enabledSkillNames: ['loftwell', 'pdf'], builtinDefaultsInitialized: false },
    [],
    ['loftwell', 'pdf', 'parlane-product-info'],
  ],
  ['forgets what is gone, and keeps what only could not be read', { enabledSkillNames: ['a', 'b'] }, ['a'], ['b']],
])('finding skills %s', (_, stored, gone, enabled) => {
  const settled = settleSkills({ ...fresh, ...stored }, found, gone)
  // Comparing the whole record also proves that the applied names end up complete and the
  // initialized flag true, whatever the case stored.
  expect(settled).toEqual({ ...fresh, enabledSkillNames: enabled })
  // Settling again must give the very same object, not an equal copy, so callers can tell by
  // identity that nothing changed.
  expect(settleSkills(settled, found, gone)).toBe(settled)
})

test('a skill of the user with the name of a default is not switched on', () => {
  const stored = { ...fresh, enabledSkillNames: [], appliedDefaultBuiltinSkillNames: [] }
  expect(settleSkills(stored, [{ name: 'loftwell', isBuiltin: false }], [])).toBe(stored)
})

test('a skill that is switched on twice stands there once', () => {
  const on = switchSkill(switchSkill(fresh, 'pdf', true), 'pdf', true)
  expect(on.enabledSkillNames).toEqual([...fresh.enabledSkillNames, 'pdf'])
  expect(switchSkill(on, 'pdf', false)).toEqual(fresh)
})
