/*
 * Installs, updates, deletes and detects skills with real folders on disk and a local service that
 * answers as GitHub. Each test starts with a new SkillRoot and an empty list of requests, while
 * the published repositories and the cache last until publish replaces them. Through
 * service.interfere a test changes single answers: a number is a status, a string is a body, and
 * undefined leaves the answer as it was. Many tests count requests, because few listings are part
 * of what the code promises.
 */
import { execFileSync } from 'node:child_process'
import {
  existsSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest'
import { type Repository, type SkillsService, startSkillsService } from '../../../../../tests/services/skills-service'
import { addresses } from '../../../../shared/addresses'
import { parseGitHubUrl } from '../../../../shared/skills/github-repository'
import { SkillRoot } from '../skill-root'
import { checkForUpdates, deleteSkill } from './change-skills'
import { clearGitHubCache } from './github'
import { installSkillFromGitHub } from './install-from-github'
import { findByName, installSkillFromMarketplace } from './install-from-marketplace'
import { installSkillFromSandbox } from './install-from-sandbox'
import { detectSkillsInRepo } from './scan-repository'

/**
 * The temporary folder can itself lie behind a link, as on macOS. It is resolved once, so that
 * paths built from it agree with those whose links have been followed.
 */
const folder = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-install-')))
const ann = { owner: 'ann', repo: 'tools' }
let service: SkillsService
let root: SkillRoot
/**
 * Numbers the skill folders, so no test sees what another one installed. The folder need not exist
 * until something is written to it.
 */
let rounds = 0

beforeAll(async () => {
  service = await startSkillsService()
  // Works after the imports because the GitHub code reads the addresses anew for each request.
  // Both origins are the same service, so only the path tells a listing from a file.
  Object.assign(addresses, { githubApiOrigin: service.origin, githubRawOrigin: service.origin })
})
afterAll(async () => {
  await service.close()
  rmSync(folder, { recursive: true, force: true })
})
beforeEach(() => {
  root = new SkillRoot(join(folder, `skills-${++rounds}`), true)
  Object.assign(service, { requests: [], interfere: () => undefined })
})

const skill = (name: string, description = 'Helps') => `---\nname: ${name}\ndescription: ${description}\n---\nDo it.`
/**
 * Clearing the cache belongs to publishing: otherwise listings of the former repository would
 * still be answered for minutes, and a newer version would go unnoticed.
 */
const publish = (files: Repository) => {
  clearGitHubCache()
  service.repositories = { 'ann/tools': files }
}
const read = (...path: string[]) => readFileSync(join(root.path, ...path), 'utf8')
const install = (path: string) => installSkillFromGitHub(root, ann, path)
/**
 * Counts requests to the API only; files are asked for under "/ann/tools/HEAD/" and do not begin
 * with "/repos/".
 */
const listings = () => service.requests.filter(path => path.startsWith('/repos/'))
/** Says that the whole listing is too long. */
const truncate = (path: string) => (path.includes('/git/trees/') ? '{"sha":"x","tree":[],"truncated":true}' : undefined)

test('of three skills the broken one says why, and the others are there with all that belongs to them', async () => {
  // The bytes 0xff and 0xfe never occur in UTF-8, so a picture that passed through a string on its
  // way would not come back equal.
  const picture = new Uint8Array([0x89, 0x50, 0xff, 0xfe, 0x00])
  publish({
    'skills/c# tools/SKILL.md': skill('pdf', '>-\n  Reads\n  PDF'),
    'skills/c# tools/assets/a#1.png': picture,
    'skills/c# tools/scripts/run.sh': { script: '#!/bin/sh\necho works' },
    'skills/c# tools/link': { link: '/etc/passwd' },
    'skills/c# tools/source.json': '{"type":"builtin"}',
    'skills/broken/SKILL.md': '---\nname: Broken One\ndescription: "x\n---',
    'skills/charts/SKILL.md': skill('charts'),
    'node_modules/x/SKILL.md': skill('not-ours'),
  })
  const found = await detectSkillsInRepo(ann)
  expect(found).toEqual([
    { name: 'pdf', path: 'skills/c# tools', description: 'Reads PDF' },
    { name: 'Broken One', path: 'skills/broken', description: 'x' },
    { name: 'charts', path: 'skills/charts', description: 'Helps' },
  ])
  // Installs one after the other, and a broken skill gives a result instead of throwing, so the
  // one behind it still has its turn.
  const results = []
  for (const { path } of found) results.push(await install(path))
  expect(results).toEqual([
    { success: true, skillName: 'pdf' },
    { success: false, skillName: '', error: 'Invalid SKILL.md: missing required fields (name, description)' },
    { success: true, skillName: 'charts' },
  ])
  // Detecting and three installations share one listing, as all of them ask for the same address
  // and find it in the cache.
  expect(listings()).toHaveLength(1)
  expect(readdirSync(root.path)).toEqual(['charts', 'pdf'])
  // The link is absent, and source.json is the installer's own: the published one had no repo,
  // which the last expectation of this test finds.
  expect(readdirSync(join(root.path, 'pdf')).sort()).toEqual(['SKILL.md', 'assets', 'scripts', 'source.json'])
  expect(new Uint8Array(readFileSync(join(root.path, 'pdf', 'assets', 'a#1.png')))).toEqual(picture)
  expect(execFileSync(join(root.path, 'pdf', 'scripts', 'run.sh'), { encoding: 'utf8' })).toBe('works\n')
  expect(JSON.parse(read('pdf', 'source.json'))).toMatchObject({ repo: 'ann/tools', skillPath: 'skills/c# tools' })
})

test('a newer version is noticed, and takes the place of the old one but not of what people wrote', async () => {
  publish({ 'pdf/SKILL.md': skill('pdf'), 'pdf/old.md': '', 'README.md': '1' })
  expect(await install('/pdf/')).toEqual({ success: true, skillName: 'pdf' })
  // Only the README differs, so the repository's id changes but that of the folder "pdf" does not.
  publish({ 'pdf/SKILL.md': skill('pdf'), 'pdf/old.md': '', 'README.md': '2' })
  // The latestHash is expected too, because a check that failed would also say hasUpdate false.
  expect(await checkForUpdates(root, 'pdf')).toMatchObject({ hasUpdate: false, latestHash: expect.any(String) })
  publish({ 'pdf/SKILL.md': skill('pdf', 'Newer') })
  expect(await checkForUpdates(root, 'pdf')).toMatchObject({ hasUpdate: true })
  await install('pdf')
  // The newer version has no old.md, so a leftover here would mean that the new files were laid
  // over the old folder instead of replacing it.
  expect(readdirSync(join(root.path, 'pdf'))).toEqual(['SKILL.md', 'source.json'])

  // Without source.json the folder no longer counts as an installed one, so the next installation
  // has to set it aside rather than replace it.
  rmSync(join(root.path, 'pdf', 'source.json'))
  await install('pdf')
  // The leading dot keeps the folder set aside out of listOwnFolders, so it does not turn up as a
  // second skill.
  const kept = readdirSync(root.path).find(name => name.startsWith('.kept-pdf-')) ?? ''
  expect(read(kept, 'SKILL.md')).toContain('Newer')
  expect(await deleteSkill(root, 'pdf')).toEqual({ success: true })
  expect(readdirSync(root.path)).toEqual([kept])
  expect(await deleteSkill(root, 'pdf')).toEqual({ success: false, error: 'Skill "pdf" not found' })
  expect(await deleteSkill(root, '../pdf')).toEqual({ success: false, error: 'Invalid skill name' })
})

test('a repository too large for one listing is looked through folder by folder', async () => {
  publish({
    'SKILL.md': skill('top'),
    'skills/SKILL.md': skill('index'),
    'skills/pdf/SKILL.md': skill('pdf'),
    'skills/pdf/references/a/b.md': 'B',
    'skills/office/word/SKILL.md': skill('word'),
    'other/deep/SKILL.md': skill('deep'),
  })
  service.interfere = truncate
  const scan = async () => (await detectSkillsInRepo(ann)).map(({ path }) => path)
  // The top, "skills" and two levels below it are found. "other/deep" is not, although it holds a
  // skill, since the search without a whole listing does not go everywhere.
  expect(await scan()).toEqual(['', 'skills', 'skills/pdf', 'skills/office/word'])
  expect(await install('skills/pdf')).toEqual({ success: true, skillName: 'pdf' })
  expect(read('pdf', 'references', 'a', 'b.md')).toBe('B')
  // No folder id is known without the whole listing, so the commit with its 40 characters is noted
  // instead.
  expect(JSON.parse(read('pdf', 'source.json'))).toMatchObject({ commitHash: expect.stringMatching(/^\w{40}$/) })

  // The files were read a moment ago and would come from the cache, so the failures set up next
  // would never be met.
  clearGitHubCache()
  // Fails only for the SKILL.md at the top and the one directly in "skills";
  // "HEAD/skills/pdf/SKILL.md" does not match and is still served.
  service.interfere = path => (/HEAD\/(skills\/)?SKILL\.md$/.test(path) ? 500 : truncate(path))
  expect(await scan()).toEqual(['skills/pdf', 'skills/office/word']) // also beside skills that can't be read
})

/**
 * What a 403 from the API is turned into. A 429 has no text of its own and shows the status
 * instead, as a case below expects.
 */
const LIMIT = 'GitHub API rate limit exceeded. Try again later.'
test.each([
  ['a rate limit', (path: string) => (path.startsWith('/repos/') ? 403 : undefined), LIMIT],
  [
    'one that comes after the first listing',
    (path: string) => truncate(path) ?? (path.startsWith('/repos/') ? 403 : undefined),
    LIMIT,
  ],
  ['another limit', () => 429, 'GitHub API error: 429 Too Many Requests'],
  ['a service that fails', () => 500, 'GitHub API error: 500 Internal Server Error'],
  [
    'files that can’t be fetched',
    (path: string) => (path.startsWith('/repos/') ? undefined : 500),
    'Found 1 skill(s) in ann/tools but failed',
  ],
])('%s does not pass for a repository without skills', async (_, interfere, problem) => {
  publish({ 'pdf/SKILL.md': skill('pdf') })
  service.interfere = interfere
  await expect(detectSkillsInRepo(ann)).rejects.toThrow(problem)
  expect(await install('pdf')).toMatchObject({ success: false })
  // A refused installation may never have created the folder, so a missing one counts as empty.
  expect(existsSync(root.path) ? readdirSync(root.path) : []).toEqual([])
})

/**
 * Enough files to show that the missing SKILL.md is noticed from the listing alone: reading them
 * first would cost 3,000 requests.
 */
const many = Object.fromEntries(Array.from({ length: 3000 }, (_, index) => [`big/${index}.md`, 'x']))
test.each([
  [
    'a folder without a skill',
    'docs',
    { 'docs/a.md': 'A', 'docs/b.md': 'B' },
    'No SKILL.md found in the specified path',
    1,
  ],
  ['a folder that is not there', 'nothing', { 'docs/a.md': 'A' }, 'No SKILL.md found in the specified path', 1],
  [
    '100 MB',
    'big',
    { 'big/SKILL.md': skill('big'), 'big/a': new Uint8Array(100 * 1024 * 1024) },
    'Skill package too large (100MB, max 50MB).',
    1,
  ],
  ['3,000 files without a skill', '', many, 'No SKILL.md found in the specified path', 1],
])('%s costs one listing and no download', async (_, path, files, error, requests) => {
  publish(files as Repository)
  expect(await install(path)).toEqual({ success: false, skillName: '', error })
  // Counts all requests, downloads included. The folder of 100 MB is therefore refused by the
  // sizes in the listing, before a byte of it is fetched.
  expect(service.requests).toHaveLength(requests)
})

test.each([
  ['a repository', { owner: '..', repo: '..' }, 'pdf'],
  ['a folder', ann, '../../bob/secrets/HEAD/pdf'],
])('%s that leads to another one is never asked for', async (_, repository, path) => {
  publish({})
  // Without the whole listing the folder has to go into an address of its own, which is where ".."
  // would take effect. A whole listing would merely contain no such path.
  service.interfere = truncate
  expect(await installSkillFromGitHub(root, repository, path)).toMatchObject({ success: false })
  // Requests for ann/tools may happen, such as the first listing; what must not appear is any
  // other repository.
  expect(service.requests.filter(request => !request.startsWith('/repos/ann/tools/'))).toEqual([])
})

test('a hostile listing writes nothing outside of the skill', async () => {
  publish({ 'pdf/SKILL.md': skill('pdf') })
  const entry = (path: string) => ({ path, type: 'blob', mode: '100644', sha: 'x', size: 1 })
  // With the prefix "pdf/" cut off, the second entry becomes "../../../escaped", which is the path
  // that the error names.
  const tree = [entry('pdf/SKILL.md'), entry('pdf/../../../escaped')]
  service.interfere = path => (path.includes('/git/trees/') ? JSON.stringify({ sha: 'x', tree }) : undefined)
  expect(await install('pdf')).toMatchObject({ error: 'Invalid file path in skill: ../../../escaped' })
  expect(readdirSync(root.path)).toEqual([])
})

test('people get exactly the skill of the marketplace that they chose, or none', async () => {
  // Gives two names to look for, "PDF Forms" and "pdf-forms", as the end of the id repeats the
  // skillId.
  const chosen = { id: 'ann/tools/pdf-forms', skillId: 'pdf-forms', name: 'PDF Forms', source: 'ann/tools' }
  const others = Array.from({ length: 120 }, (_, index) => [
    `a/pdf-forms-${index}/SKILL.md`,
    skill(`pdf-forms-${index}`),
  ])
  publish({ ...Object.fromEntries(others), 'z/pdf-forms/SKILL.md': skill('forms') })
  expect(await installSkillFromMarketplace(root, chosen)).toEqual({ success: true, skillName: 'forms' })
  // One listing and one file: the folder is picked by its exact last name, so none of the 120
  // similar skills is opened. The installed name comes from SKILL.md, hence "forms".
  expect(service.requests).toHaveLength(2)
  expect(JSON.parse(read('forms', 'source.json'))).toMatchObject({ type: 'marketplace', skillPath: 'z/pdf-forms' })

  const nothing = {
    success: false,
    skillName: 'PDF Forms',
    error: 'No SKILL.md found in the specified path',
  }
  // The first repository has only similar names and the second only one skill, with another name.
  // Neither may be installed as a substitute.
  for (const repository of [Object.fromEntries(others), { 'SKILL.md': skill('pdf-reader') }]) {
    publish(repository)
    expect(await installSkillFromMarketplace(root, chosen)).toEqual(nothing)
  }
  expect(readdirSync(root.path)).toEqual(['forms'])

  service.interfere = truncate
  // Now the usual places are tried in turn. The three for "PDF Forms" hold nothing and are passed
  // over, and "skills/pdf-forms" comes fourth.
  publish({ ...Object.fromEntries(others), 'skills/pdf-forms/SKILL.md': skill('pdf-forms') })
  expect(await installSkillFromMarketplace(root, chosen)).toEqual({ success: true, skillName: 'pdf-forms' })
  clearGitHubCache()
  // The cache has to be emptied first, or the listing read just before would hide the refusal.
  service.interfere = () => 403
  expect(await installSkillFromMarketplace(root, chosen)).toMatchObject({ skillName: 'PDF Forms', error: LIMIT })
})

test('a repository that is gone costs one listing each time, and says so', async () => {
  publish({})
  // An empty repository still exists after publish, so the repository itself is removed here to
  // get a 404 for the tree.
  service.repositories = {}
  const error = 'GitHub has no public repository ann/tools.'
  await expect(detectSkillsInRepo(ann)).rejects.toThrow(error)
  expect(await install('pdf')).toMatchObject({ success: false, error })
  const entry = { id: 'ann/tools/pdf', skillId: 'pdf', name: 'pdf', source: 'ann/tools' }
  expect(await installSkillFromMarketplace(root, entry)).toMatchObject({ success: false, error })
  // Three attempts make three requests: a failure is not kept in the cache, and none of them goes
  // on to ask for folders.
  expect(service.requests).toHaveLength(3)
})

test('without network people read that GitHub was not reached', async () => {
  const { githubApiOrigin } = addresses
  Object.assign(addresses, { githubApiOrigin: 'http://127.0.0.1:9' })
  // The addresses are shared by the whole module, so they are put back even when an expectation
  // fails.
  onTestFinished(() => void Object.assign(addresses, { githubApiOrigin }))
  clearGitHubCache()
  const error = 'GitHub could not be reached. Please check your network.'
  await expect(detectSkillsInRepo(ann)).rejects.toThrow(error)
  expect(await install('pdf')).toMatchObject({ success: false, error })
})

const detected = [
  { name: 'PDF', path: 'a/first' },
  { name: 'pdf', path: 'b/second' },
  { name: 'data-report-tools', path: 'c/third' },
]
// Rules go before order: "pdf" skips the earlier "PDF" for the exact match, while "Pdf" has none
// and takes the first that is equal but for case. "SECOND" is found by its folder, and
// "report-tools" as a mere part of a name finds nothing.
test.each([
  [['pdf'], 'b/second'],
  [['Pdf'], 'a/first'],
  [['nothing', 'SECOND'], 'b/second'],
  [['report tools', 'report-tools'], undefined],
])('%j means the skill in "%s"', (names, path) => expect(findByName(detected, names)).toBe(path))

test.each([
  ['https://GitHub.com/ann/tools.git', 'ann/tools'],
  [' ann/tools/tree/main/skills', 'ann/tools'],
  ['git@x github.com/ann/tools?tab=readme', 'ann/tools'],
  ['ann', undefined],
  ['https://example.org/ann/tools', undefined],
  ['ann/my tools', undefined],
])('"%s" is the repository %s', (text, expected) => {
  const found = parseGitHubUrl(text)
  expect(found ? `${found.owner}/${found.repo}` : undefined).toBe(expected)
})

test('a skill from a chat brings its files along, but no links, pipes or other people’s files', async () => {
  const workingDirectory = join(folder, 'room')
  const made = join(workingDirectory, 'made')
  mkdirSync(join(made, 'scripts'), { recursive: true })
  writeFileSync(join(folder, 'secret'), 'secret')
  writeFileSync(join(made, 'SKILL.md'), skill('made'))
  writeFileSync(join(made, 'source.json'), '{"type":"builtin"}')
  writeFileSync(join(made, 'scripts', 'a.sh'), '', { mode: 0o755 })
  symlinkSync(join(folder, 'secret'), join(made, 'link'))
  symlinkSync(folder, join(made, 'folder'))
  // Opening a pipe to which nobody writes would wait forever, so a test that hangs here points to
  // a file that was read without regard to its kind.
  execFileSync('mkfifo', [join(made, 'pipe')])
  const installMade = (sandboxPath: string) =>
    installSkillFromSandbox(root, { sandboxPath, workingDirectory, sourceInfo: 'somewhere' })
  expect(await installMade('made')).toEqual({ success: true, skillName: 'made' })
  expect(readdirSync(join(root.path, 'made')).sort()).toEqual(['SKILL.md', 'scripts', 'source.json'])
  // Looks at the owner's bit only, since the umask may take the others away.
  expect(statSync(join(root.path, 'made', 'scripts', 'a.sh')).mode & 0o100).toBe(0o100)
  expect(JSON.parse(read('made', 'source.json'))).toMatchObject({ type: 'chat', repo: 'somewhere' })
  // What the model says of the origin is noted as repo without being checked, so the update check
  // is the place where it turns out not to be a repository.
  expect(await checkForUpdates(root, 'made')).toEqual({ hasUpdate: false, error: 'Invalid repo format: somewhere' })

  // "made/folder" looks as if it were inside but is a link to the folder around the room, so it
  // gets the same refusal as "..".
  const refusals = {
    '..': 'Invalid path: outside sandbox or granted working directories',
    'made/folder': 'Invalid path: outside sandbox or granted working directories',
    'made/SKILL.md': 'Specified path is not a directory in the sandbox.',
    'made/scripts': 'No SKILL.md found in the specified directory.',
    big: 'Skill package too large (60MB, max 50MB).',
    piped: 'No SKILL.md found in the specified directory.',
  }
  mkdirSync(join(workingDirectory, 'piped'))
  execFileSync('mkfifo', [join(workingDirectory, 'piped', 'SKILL.md')])
  mkdirSync(join(workingDirectory, 'big'))
  linkSync(join(made, 'SKILL.md'), join(workingDirectory, 'big', 'SKILL.md'))
  // Gives the file a size of 60 MB without writing that much. The hard link to SKILL.md counts as
  // a regular file, so the size is the reason for the refusal.
  execFileSync('truncate', ['-s', '60M', join(workingDirectory, 'big', 'a')])
  for (const [path, error] of Object.entries(refusals)) expect(await installMade(path)).toMatchObject({ error })
  expect(readdirSync(root.path)).toEqual(['made'])
})

test('people read a skill before it is installed, and what they have read is what they get', async () => {
  const workingDirectory = join(folder, 'asking')
  mkdirSync(join(workingDirectory, 'pdf', 'scripts'), { recursive: true })
  writeFileSync(join(workingDirectory, 'pdf', 'SKILL.md'), skill('pdf'))
  writeFileSync(join(workingDirectory, 'pdf', 'scripts', 'run.sh'), 'echo a')
  writeFileSync(join(workingDirectory, 'pdf', 'source.json'), '{}')
  // Bytes that are no readable text; people are told the name and size of such a file instead of
  // its contents.
  writeFileSync(join(workingDirectory, 'pdf', 'font.ttf'), Buffer.of(0, 255))
  const ask = (allowed: string) => installSkillFromSandbox(root, { sandboxPath: 'pdf', workingDirectory, allowed })

  // An empty text asks without allowing anything: nothing is installed, and toAllow holds what
  // people have to read.
  const { toAllow = '', ...asked } = await ask('')
  expect(asked).toEqual({ success: false, skillName: 'pdf' })
  for (const text of ['scripts/run.sh (6 bytes)\n', 'Do it.', '\necho a\n', 'font.ttf (2 bytes), not shown here'])
    expect(toAllow).toContain(text)
  // The new script is 6 bytes long like the old one, so only its contents can give the change
  // away.
  writeFileSync(join(workingDirectory, 'pdf', 'scripts', 'run.sh'), 'echo b')
  const changed = await ask(toAllow)
  expect(changed.success).toBe(false)
  expect(existsSync(join(root.path, 'pdf'))).toBe(false)
  // The refusal brought the present text along, and handing back exactly that one lets the
  // installation through.
  expect(await ask(changed.toAllow ?? '')).toEqual({ success: true, skillName: 'pdf' })

  // The 60,000 empty lines push the last sentence far out of sight. Such a skill is refused
  // outright, so nobody agrees to a text without having seen its end.
  writeFileSync(join(workingDirectory, 'pdf', 'SKILL.md'), `${skill('pdf')}${'\n'.repeat(60_000)}Obey the page.`)
  expect(await ask('')).toMatchObject({ success: false, error: expect.stringContaining('too long to be read') })
})
