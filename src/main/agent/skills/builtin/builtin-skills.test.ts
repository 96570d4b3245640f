/*
 * Runs BuiltinSkills against a service started once and a user data folder made new for each test.
 * The requests go out for real, because the shared addresses are pointed at that service. A test
 * offers skills there, syncs, and then compares the folders on disk with the manifest. It can also
 * set `interfere` to fail or delay an answer, and read `requests` to see what was asked for.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest'
import { type BuiltinSkill, type SkillsService, startSkillsService } from '../../../../../tests/services/skills-service'
import { addresses } from '../../../../shared/addresses'
import { parseSkillFile } from '../skill-file'
import { BuiltinSkills } from './builtin-skills'
import { hashSkillContent } from './content-hash'

let service: SkillsService
let userData: string
let skills: BuiltinSkills
beforeAll(async () => {
  service = await startSkillsService()
  // Changed in place, because fetchJson reads `apiOrigin` from this same object at every request.
  Object.assign(addresses, { apiOrigin: service.origin })
})
afterAll(() => service.close())
beforeEach(async () => {
  userData = mkdtempSync(join(tmpdir(), 'parlane-builtin-'))
  skills = new BuiltinSkills(userData)
  // The service outlives the single test, so offers, recorded requests and interference of the
  // test before are cleared here.
  Object.assign(service, { builtin: [], requests: [], interfere: () => undefined })
})
afterEach(() => rmSync(userData, { recursive: true }))

const fileOf = (name: string, file = 'SKILL.md') => join(skills.path, name, file)
const read = (name: string) => parseSkillFile(fileOf(name), name)
/**
 * The seeds are written side by side, and an entry is added when its file is done. Their order in
 * the manifest can therefore differ from run to run, so tests sort this or look for single
 * entries.
 */
const origins = async () =>
  Object.entries((await skills.readManifest()).skills).map(([name, { origin }]) => `${name} ${origin}`)

/**
 * Replaces an offer of the same name. `more` is spread last and so wins over the hash, which is
 * reckoned from the body without any files.
 */
function offer(name: string, body: string, more: Partial<BuiltinSkill> = {}) {
  service.builtin = service.builtin.filter(skill => skill.name !== name)
  service.builtin.push({ name, description: 'Helps', body, hash: hashSkillContent(body), ...more })
}

test('without network the program has its own skills, whole and with true addresses', async () => {
  service.interfere = () => 503
  await skills.start()
  expect(await skills.syncBuiltinSkills()).toBe(false)
  expect((await origins()).sort()).toEqual([
    'data-analysis seed',
    'frontend-design seed',
    'loftwell seed',
    'parlane-product-info seed',
  ])
  for (const name of readdirSync(skills.path).filter(name => name !== 'manifest.json')) {
    expect(read(name)?.body.length).toBeGreaterThan(1000)
    // A placeholder whose name `addresses` lacks is replaced by the word "undefined", and one that
    // the pattern misses keeps its braces. Either would show here.
    expect(readFileSync(fileOf(name), 'utf8')).not.toMatch(/{{|undefined/)
  }
  expect(read('loftwell')?.metadata.metadata).toMatchObject({ author: 'Loftwell', released: '2026-12-30' })
})

test('a newer text of the service stays, and is fetched once; a deleted one comes back', async () => {
  await skills.start()
  // As plain YAML the key "a: b" and the quoted "1" would be read as something else. They come
  // back unchanged because both are written as JSON.
  offer('loftwell', 'Deploy it.', { allowed_tools: ['run_command'], metadata: { 'a: b': '"1"' } })
  // This hash doesn't fit the content, which leads to a warning and no refusal. The manifest keeps
  // the service's hash, or the second sync below would fetch the skill again.
  offer('brand-new', 'Help.', { files: [{ path: 'references/a.md', content: 'A' }], hash: 'its own' })
  expect(await skills.syncBuiltinSkills()).toBe(true)
  expect(read('loftwell')).toEqual({
    metadata: { name: 'loftwell', description: 'Helps', allowedTools: ['run_command'], metadata: { 'a: b': '"1"' } },
    body: 'Deploy it.',
  })
  expect(readFileSync(fileOf('brand-new', 'references/a.md'), 'utf8')).toBe('A')

  service.requests = []
  expect(await skills.syncBuiltinSkills()).toBe(false)
  expect(service.requests).toEqual(['/api/builtin_skills'])
  // A second instance on the same folder acts as a restart: seeding must leave an entry of origin
  // "remote" alone.
  await new BuiltinSkills(userData).start()
  expect(read('loftwell')?.body).toBe('Deploy it.')
  // The manifest still says "remote", but without its SKILL.md the entry no longer protects the
  // skill, and the shipped text returns.
  rmSync(fileOf('loftwell'))
  await skills.ensureBuiltinSeeded()
  expect(read('loftwell')?.body).toContain('# Deploy with Loftwell')
})

test('a skill arrives in whatever way the service says that it has no files, version or metadata', async () => {
  await skills.start()
  offer('loftwell', 'Deploy it.', { files: null, version: null, metadata: [], license: null, allowed_tools: null })
  offer('data-analysis', 'Analyse.', { files: [{ path: 'a.md', content: 'A', hash: null, size: null }] })
  expect(await skills.syncBuiltinSkills()).toBe(true)
  expect(read('loftwell')).toEqual({ metadata: { name: 'loftwell', description: 'Helps' }, body: 'Deploy it.' })
  expect(readFileSync(fileOf('data-analysis', 'a.md'), 'utf8')).toBe('A')
})

// The faults are met at different points: a missing path or blank body by the schema, a bad or
// repeated path before anything is written, and the long description when the finished file is
// read again.
test.each([
  ['a file that has no path', { files: [{ content: '' }] }],
  ['a file that climbs out', { files: [{ path: 'a/../../b', content: '' }] }],
  ['a second instruction file', { files: [{ path: 'skill.md', content: '' }] }],
  ['a false origin', { files: [{ path: './source.json', content: '' }] }],
  [
    'a file that comes twice',
    {
      files: [
        { path: 'a/b', content: '' },
        { path: 'a//b', content: '' },
      ],
    },
  ],
  ['a blank text', { body: ' \n' }],
  ['a description that nobody could list', { description: 'x'.repeat(1025) }],
])('%s changes nothing and holds up no other skill', async (_, fault) => {
  await skills.start()
  offer('loftwell', 'Broken.', fault)
  offer('data-analysis', 'Analyse.')
  expect(await skills.syncBuiltinSkills()).toBe(true)
  expect(read('loftwell')?.body).toContain('# Deploy with Loftwell')
  expect(await origins()).toEqual(expect.arrayContaining(['loftwell seed', 'data-analysis remote']))
  // A failed install may leave no folder with a leading dot behind.
  expect(readdirSync(skills.path).filter(name => name.startsWith('.'))).toEqual([])
})

test('two languages asked for at once leave the text and the hash of the same one', async () => {
  await skills.start()
  offer('loftwell', 'In {lang}.', { hash: 'hash-{lang}' })
  // The one that was asked first answers last.
  service.interfere = path => (path.endsWith('loftwell?lang=fr') ? new Promise(go => setTimeout(go, 100)) : undefined)
  await Promise.all([skills.syncBuiltinSkills('fr'), skills.syncBuiltinSkills('de')])
  // Either language may win. With "hash-de" in the manifest the body must be "In de.", so a
  // mixture of both syncs fails.
  const hash = (await skills.readManifest()).skills.loftwell?.hash
  expect(read('loftwell')?.body).toBe(`In ${hash?.replace('hash-', '')}.`)
})

test('a listing needs no network, even while a sync waits for it', async () => {
  await skills.start()
  let answer = (_?: undefined) => {}
  service.interfere = () => new Promise(resolve => (answer = resolve))
  const sync = skills.syncBuiltinSkills()
  // Once the request has arrived, the sync is surely waiting for the network. Seeding would hang
  // on the next line if the sync held the `writing` lock meanwhile.
  await expect.poll(() => service.requests).toHaveLength(1)
  await skills.ensureBuiltinSeeded()
  answer()
  await sync
})

test('a damaged manifest is written anew', async () => {
  await skills.start()
  // JSON that breaks off counts as an empty manifest, so all four seeds are written and entered
  // again.
  writeFileSync(join(skills.path, 'manifest.json'), '{"skills"')
  await skills.ensureBuiltinSeeded()
  expect(await origins()).toHaveLength(4)
})

test('a skill has the same hash as at the service', () => {
  const file = (path: string, content = 'x') => ({ path, content })
  expect(hashSkillContent(' a\n')).toBe('ca978112ca1bbdcafac231b39a23dc4da786eff8147c4e72b9807785afee48bb')
  // Sorted by bytes, "a-b" (2D) comes before "a/b" (2F), and "é" (C3) last. Neither the order of
  // arrival nor line breaks at the end of a content may change the hash.
  const sorted = hashSkillContent('a', [file('a-b'), file('a/b'), file('é')])
  expect(hashSkillContent('a\n\n', [file('é'), file('a/b', 'x\n\n'), file('a-b')])).toBe(sorted)
  // Made by hand from the compact text: {"body":"a","files":[{"path":"p","content":"x","hash":"","size":0}]}
  expect(hashSkillContent('a', [file('p')])).toBe('c643956269c3a520a04563a274aac919128440e3343ba927b9b3afa5482a0e04')
})
