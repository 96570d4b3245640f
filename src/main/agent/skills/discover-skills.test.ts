/*
 * Checks how skill files are parsed, how skill folders are found, and which files go along with a
 * skill. Each test builds real files, links and even a pipe below a temporary root, which is
 * removed afterwards. The parser gets single texts, while the discovery tests lay out whole
 * folders and compare the names, paths and sources that come back.
 */
import { execFileSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { discoverExternalAgentSkills, discoverSkills } from './discover-skills'
import { parseSkillFile } from './skill-file'
import { collectSkillFiles } from './skill-files'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'parlane-skills-'))
})
afterEach(() => rmSync(root, { recursive: true }))

/**
 * Makes missing parent folders. The empty default will do where just the path of a file matters.
 */
function write(path: string, text = '') {
  mkdirSync(dirname(join(root, path)), { recursive: true })
  writeFileSync(join(root, path), text)
}
const skill = (fields: string, body = 'Do it.') => `---\n${fields}\n---\n${body}`
const named = (name: string) => skill(`name: ${name}\ndescription: Does it`)

const metadata = { name: 'pdf', description: 'Reads PDF' }
/**
 * The body holds a "---" of its own between blank lines. It must survive, since the front matter
 * ends at the first closing line, while the blank space around the body goes.
 */
const more = (fields: string) => skill(`name: pdf\ndescription: Reads PDF\n${fields}`, '\n# Read\n\n---\n\n')
// The third value is what the metadata must hold besides name and description. Numbers and
// booleans become text; the list, the date, the unknown field and the 501 characters of
// compatibility are dropped without refusing the skill.
test.each([
  ['written on Windows', more('').replaceAll('\n', '\r\n'), {}],
  [
    'values of all kinds',
    more('metadata: { version: 2, beta: true, tags: [a], day: 2026-01-01 }\nother: x'),
    { metadata: { version: '2', beta: 'true' } },
  ],
  ['tools', more('allowedTools: [read_file, 5]'), { allowedTools: ['read_file'] }],
  ['a long compatibility', more(`compatibility: ${'x'.repeat(501)}`), {}],
  ['a folded text', more('license: >-\n  MIT\n  or so'), { license: 'MIT or so' }],
])('reads a skill file: %s', (_, text, fields) => {
  write('SKILL.md', text)
  const parsed = parseSkillFile(join(root, 'SKILL.md'))
  expect(parsed?.metadata).toEqual({ ...metadata, ...fields })
  expect(parsed?.body.replaceAll('\r', '')).toBe('# Read\n\n---')
})

const described = (length: number) => skill(`name: pdf\ndescription: ${'x'.repeat(length)}`)
/**
 * Every letter after "a" names the one before it nine times. With 2 items in "a" there are 18 in
 * "b", 162 in "c" and 2 × 9^25 in "z", from a text of a few lines.
 */
const bomb = ['a: &a [x, x]', ...'bcdefghijklmnopqrstuvwxyz'].map((name, index, names) =>
  index ? `${name}: &${name} [${`*${names[index - 1]?.[0]}, `.repeat(9)}]` : name,
)
/**
 * About 690,000 characters, which is less than the huge file below has, so this row tests the
 * number of fields and not the size.
 */
const manyFields = Array.from({ length: 70_000 }, (_, index) => `k${index}: 1\n`).join('')
test.each([
  ['the longest description', described(1024), true],
  ['a longer description', described(1025), false],
  ['no front matter', 'name: pdf\ndescription: x', false],
  ['a name with capitals', named('PDF'), false],
  ['a number as name', named('5'), false],
  ['broken YAML', skill('name: [pdf'), false],
  ['code', named('pdf').replace('---', '---js'), false],
  ['a file that grows when it is read', skill(`${bomb.join('\n')}\nname: pdf\ndescription: x`), false],
  ['fields that would take minutes to compare', skill(`${manyFields}name: pdf\ndescription: x`), false],
  ['a huge file', named('pdf') + 'x'.repeat(1024 * 1024), false],
])('takes or refuses %s', (_, text, isTaken) => {
  write('SKILL.md', text)
  expect(parseSkillFile(join(root, 'SKILL.md')) !== null).toBe(isTaken)
})

test('lists skills by their folders, and is not held up by a pipe', () => {
  // The folder's name counts, not the "PDF Tools" inside. "Charts" is left out for its capital
  // although its front matter is valid.
  write('pdf-tools/SKILL.md', named('PDF Tools'))
  write('pdf-tools/source.json', '{"type":"github","repo":"ann/skills"}')
  write('Charts/SKILL.md', named('charts'))
  write('notes/README.md')
  write('damaged/SKILL.md', named('damaged'))
  // A broken source file costs the skill its source, not its place in the list.
  write('damaged/source.json', '{')
  write('.kept-pdf-tools-1/SKILL.md', named('pdf-tools'))
  mkdirSync(join(root, 'pipe'))
  // Opening a pipe to read waits until somebody writes, so the test would hang here if discovery
  // opened whatever is called SKILL.md.
  execFileSync('mkfifo', [join(root, 'pipe', 'SKILL.md')])
  // In our own folder a link isn't followed, or the same skill would appear a second time as
  // "linked".
  symlinkSync(join(root, 'pdf-tools'), join(root, 'linked'))
  const found = discoverSkills(root).map(({ name, source }) => [name, source])
  expect(found.sort()).toEqual([
    ['damaged', undefined],
    ['pdf-tools', { type: 'github', repo: 'ann/skills' }],
  ])
  expect(discoverSkills(join(root, 'new', 'skills'))).toEqual([])
})

test('skills of other agents are found through links, once each, under a name of ours', () => {
  write('elsewhere/SKILL.md', named('charts'))
  write('agent/My Skill/SKILL.md', named('My Skill'))
  write('agent/taken/SKILL.md', named('taken'))
  write('agent/日本/SKILL.md', named('nihon'))
  // Both links lead to one folder, so a single skill comes back. Its `path` is the link, and
  // `skillPath` the folder behind it.
  for (const name of ['Data_Viz', 'data-viz-2']) symlinkSync(join(root, 'elsewhere'), join(root, 'agent', name))
  symlinkSync('nowhere', join(root, 'agent', 'gone'))
  const found = discoverExternalAgentSkills(join(root, 'agent'), new Set(['taken']), 'agents')
  // "Data_Viz" is turned into "data-viz". Nothing in "日本" can serve as a name of ours, so the
  // front matter supplies "nihon".
  expect(found.map(({ name, path, source }) => [name, path, source?.skillPath])).toEqual([
    ['data-viz', join(root, 'agent', 'Data_Viz'), join(root, 'elsewhere')],
    ['nihon', join(root, 'agent', '日本'), join(root, 'agent', '日本')],
  ])
})

test('a skill brings its files along, 200 at most', () => {
  // SKILL.md and source.json are left out at the top, but a SKILL.md deeper down is an ordinary
  // file. Nothing from `docs` is taken.
  for (const path of ['SKILL.md', 'source.json', 'b.md', 'docs/no.md', 'scripts/lib/SKILL.md', 'scripts/a.sh'])
    write(path)
  symlinkSync('/etc/passwd', join(root, 'scripts', 'link'))
  expect(collectSkillFiles(root)).toEqual({ files: ['b.md', 'scripts/a.sh', 'scripts/lib/SKILL.md'], truncated: false })
  // Three files are there already, so 197 more make exactly 200, which isn't truncated yet. The
  // next one leaves the list at 200 and sets the flag.
  for (let index = 0; index < 197; index++) write(`assets/${index}`)
  expect(collectSkillFiles(root)).toMatchObject({ files: { length: 200 }, truncated: false })
  write('assets/one-more')
  expect(collectSkillFiles(root)).toMatchObject({ files: { length: 200 }, truncated: true })
})
