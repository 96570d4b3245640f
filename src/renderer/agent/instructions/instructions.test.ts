/*
 * Pins the order and the key lines of the prompt sections with regular expressions, whose
 * `[\s\S]+` gaps leave the wording in between free to change. The builders are plain functions
 * from values to text, so nothing has to be set up or mocked. Where a section has variants, such
 * as by platform or by what runs commands, a test calls it with the values that choose them.
 */
import { expect, test } from 'vitest'
import { buildAgentPersonaPrompt, buildMemoriesSection, buildSoulSection } from './identity'
import { buildInstallSkillInstruction, buildSkillToolsInstruction } from './skills'
import { buildRunCommandFileProcessingInstruction, buildWorkingDirectoryInstruction } from './tool-use'

/**
 * The date is the same for each of them, so only the position in the list can decide which is
 * newer.
 */
const memory = (id: string, content: string) => ({ id, content, createdAt: 1 })

test('an agent without a soul of its own has the default one, and a copilot’s instructions below it', () => {
  // This soul has a heading, a hint and a comment but no text of its own, which must count as
  // none.
  const prompt = buildAgentPersonaPrompt({
    soul: '# Soul\n\n> A hint\n\n<!-- e.g. this -->',
    copilotPersona: 'Answer in verse.',
    memories: [memory('m1', 'Likes tea')],
    platformType: 'desktop',
    operatingSystem: 'Mac',
  })
  expect(prompt).toMatch(
    /Current platform: Desktop \(macOS\)\n\n## Soul\n[\s\S]+<soul>\nBe genuinely[\s\S]+must not be written into parlane:\/\/SOUL\.md\.\n\nAnswer in verse\.\n<\/soul>\n\n## Memories\n[\s\S]+<memories>\n- \[m1\] Likes tea\n<\/memories>/,
  )
  expect(buildSoulSection('Be brief.')).toContain('<soul>\nBe brief.\n</soul>')
})

test('the newest memories go into the prompt, as many as have room', () => {
  // A long line has 541 characters: 3 for "- [", 36 for the id, 2 for "] " and 500 of content.
  // Fourteen take 7574, a fifteenth would make 8115 and no longer fits.
  const long = Array.from({ length: 20 }, (_, index) => memory(String(index).padStart(36, '0'), 'x'.repeat(500)))
  const section = buildMemoriesSection([memory('m', 'old but short'), ...long], { includeToolGuidance: false })
  expect(section.match(/^- .*/gm)).toHaveLength(15)
  // Numbers 19 down to 06 are kept and 05 to 00 skipped, yet the oldest one, with its 19
  // characters, still finds room. That makes 15 lines kept of 21.
  expect(section).toMatch(
    /<memories>\n- \[m\] old but short\n- \[0{34}06\][\s\S]+\n\[6 older memories omitted for context safety\]\n</,
  )
  expect(section).not.toContain('save_memory')
  expect(buildMemoriesSection([])).toBe('')
})

test('paths are shown with the slashes that models write', () => {
  expect(buildWorkingDirectoryInstruction('C:\\box', ['D:\\project'])).toMatch(
    /directory is: C:\/box\n[\s\S]+\n- D:\/project\n/,
  )
  // Without a sandbox directory the placeholder stands in its place, and the granted paths follow
  // on the next line.
  expect(buildRunCommandFileProcessingInstruction('win32', undefined, ['D:\\project'])).toMatch(
    /\(created when first needed\)\nUser-selected working directories:\n- D:\/project\n- run_command executes PowerShell/,
  )
})

test('skills are told with what runs their commands', () => {
  const common = {
    skills: [{ name: 'pdf', description: 'Reads PDF', isBuiltin: true }],
    hasFullAccess: true,
    workingDirectory: '/project',
  }
  // Both texts are joined, so one expression can reach from the first into the second: "internal
  // sandbox" comes from the part on installing.
  const told = (runs: 'host' | 'legacy') =>
    buildSkillToolsInstruction({ ...common, runs }) + buildInstallSkillInstruction({ runs })
  expect(told('host')).toMatch(
    /- \*\*pdf\*\*: Reads PDF\n[\s\S]+The default workdir is \/project\.\nFull Access[\s\S]+internal sandbox/,
  )
  expect(told('legacy')).toMatch(
    /user_exec already starts in [\s\S]+: \/project\. [\s\S]+user_exec commands run without/,
  )
  expect(buildSkillToolsInstruction({ ...common, skills: [], runs: 'host' })).toContain(
    'No skills are currently enabled.',
  )
})
