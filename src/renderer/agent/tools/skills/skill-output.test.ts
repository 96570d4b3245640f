/*
 * Checks the texts a model reads after loading or installing a skill, including the edge cases: an
 * empty error on loading is ignored, the non-string file 5 is dropped, and a record without
 * instructions appears as JSON.
 */
import { expect, test } from 'vitest'
import { formatInstallSkillOutput, formatLoadSkillOutput } from './skill-output'

test.each([
  [formatLoadSkillOutput, { error: 'Gone' }, 'Error: Gone'],
  [
    formatLoadSkillOutput,
    { error: '', instructions: 'Do', skillRoot: '/s', files: ['a.md', 5] },
    'Do\n\nSkill root: /s\nReplace <SKILL_ROOT> with this absolute path when using referenced files.\n\nAvailable skill files:\n- a.md',
  ],
  [formatLoadSkillOutput, { name: 'x' }, '{"name":"x"}'],
  [formatInstallSkillOutput, { message: '' }, 'Skill installation completed.'],
  [formatInstallSkillOutput, { message: 'Done' }, 'Status: success\nMessage: Done'],
])('%o reads %j', (format, output, text) => expect(format(output)).toBe(text))
