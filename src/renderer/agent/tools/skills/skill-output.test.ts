import { expect, test } from 'vitest'
import { formatInstallSkillOutput, formatLoadSkillOutput, formatUserExecOutput } from './skill-output'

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
  [formatUserExecOutput, { exitCode: 0, stdout: '', stderr: '' }, 'Exit code: 0\n\n(no output)'],
  [
    formatUserExecOutput,
    { exitCode: null, stdout: 'a', stderr: 'b', outputFile: '/o' },
    'Exit code: unknown\n\nStdout:\na\n\nStderr:\nb\n\nOutput capture: /o',
  ],
])('%o reads %j', (format, output, text) => expect(format(output)).toBe(text))
