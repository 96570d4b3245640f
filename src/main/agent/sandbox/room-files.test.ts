/*
 * Runs the file tools against real folders below one base folder: `data` serves as the program's
 * own folder, `project` is granted to the session `chat`, and the rooms come from
 * `initSandboxWithTempDir`. The sandbox is set up once while the module loads, and the tests share
 * it, its room and what earlier ones left on disk. So order counts: `a.txt`, written by the first
 * test, is read and counted by later ones. What needs confined commands runs only where
 * `checkAvailability` finds them possible.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  realpathSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { checkAvailability } from './confine'
import { editFile, listDir, readFile, readSandboxFileBytes, searchFiles, writeFile } from './room-files'
import { Sandbox } from './sandbox'

const started = process.cwd()
// A relative name that was resolved against the process and not against the room would now lead
// below `/`, so the tests with relative names would notice it.
process.chdir('/')
// In "/tmp" the commands of other tests would meet what is planted here.
const base = realpathSync(mkdtempSync(join(started, 'node_modules/parlane-')))
afterAll(() => {
  process.chdir(started)
  rmSync(base, { recursive: true })
})
// Has to come before the sandbox is created: `tmpdir()` reads TMPDIR when it is called, and the
// folder for the rooms is looked for there.
vi.stubEnv('TMPDIR', base)
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()

const project = join(base, 'project')
for (const folder of [project, join(base, 'data')]) mkdirSync(folder)
const sandbox = new Sandbox(join(base, 'data'))
const opened = sandbox.initSandboxWithTempDir('chat', [project])
const room = opened.success ? opened.workingDirectory : ''
const chat = { sessionId: 'chat' }
/**
 * Awaited while the module loads, because `describe.runIf` needs the value when tests are
 * collected, before any of them runs.
 */
const { available } = await checkAvailability(sandbox.folders)

const write = (filePath: string, content = 'text') => writeFile(sandbox, { filePath, content, ...chat })

test('a file is written into the room or a granted folder, and nowhere else', async () => {
  expect(await write('deep/notes.md')).toEqual({ success: true })
  expect(await write(join(project, 'a.txt'))).toEqual({ success: true })
  expect(readFileSync(join(room, 'deep/notes.md'), 'utf8')).toBe('text')
  const outside = { success: false, error: expect.stringContaining('outside sandbox') }
  // The grant for `project` doesn't reach up to the folder around it, nor does the room open the
  // folder that holds it.
  expect(await write(join(base, 'b.txt'))).toEqual(outside)
  expect(await write('../b.txt')).toEqual(outside)
  expect(await write(join(project, '.env'))).toEqual({
    success: false,
    error: 'Write access denied for protected file',
  })
  // The target doesn't exist yet. Judged by the link's own place the write would pass and create
  // the file outside, so both the answer and the disk are looked at.
  symlinkSync(join(base, 'planted.txt'), join(room, 'link'))
  expect(await write('link')).toEqual(outside)
  expect(existsSync(join(base, 'planted.txt'))).toBe(false)
  expect(await writeFile(sandbox, { filePath: 'a', content: '', sessionId: 'unknown' })).toMatchObject({
    error: 'Sandbox not initialized',
  })
})

test('git starts no program by what was written, in whichever order the files of a repository come', async () => {
  // A later test counts the entries of `project`, and a folder left here would change its numbers.
  onTestFinished(() => rmSync(join(project, 'docs'), { recursive: true }))
  // Without `HEAD` git takes `docs` for no repository, so these three are written as they are,
  // even the `pager`. Only the `HEAD` below turns them into a bare repository.
  const files = { 'objects/a': '', 'refs/a': '', config: '[core]\n\tpager = evil\n\tbare = true\n' }
  for (const [name, text] of Object.entries(files)) {
    expect(await write(join(project, 'docs', name), text)).toEqual({ success: true })
  }
  // This refusal is returned after the write: the guard had something to mend. The `pager` line is
  // gone from `config`, while the harmless `bare` stays.
  const denied = { success: false, error: expect.stringContaining('git would start programs') }
  expect(await write(join(project, 'docs/HEAD'), 'ref: refs/heads/main')).toEqual(denied)
  expect(readFileSync(join(project, 'docs/config'), 'utf8')).toBe('[core]\n\tbare = true\n')
  // Now that `docs` is a repository, its `config` is closed before anything is written, which
  // throws instead of returning an answer.
  await expect(write(join(project, 'docs/config'), files.config)).rejects.toThrow('git would start programs')
})

test('keys of the user are read only in a folder that people chose for the chat', async () => {
  const { HOME } = process.env
  onTestFinished(() => void vi.stubEnv('HOME', HOME))
  // With the home folder inside `base`, the `.ssh` made here is the one that counts as the user's.
  vi.stubEnv('HOME', join(base, 'home'))
  const chosen = join(base, 'home/.ssh/hosts')
  mkdirSync(chosen, { recursive: true })
  for (const path of [join(chosen, 'tide'), join(base, 'home/.ssh/id_rsa')]) writeFileSync(path, 'a tide key')
  sandbox.initSandboxWithTempDir('keeper', [chosen])
  const request = { sessionId: 'keeper' }
  expect(await readFile(sandbox, { filePath: join(chosen, 'tide'), ...request })).toMatchObject({
    content: 'a tide key',
  })
  if (available) {
    const found = await searchFiles(sandbox, { dirPath: chosen, pattern: 'key', ...request })
    expect(found).toEqual({ success: true, content: 'tide:1:a tide key' })
  }
  // The first path is `.ssh/id_rsa`, one folder above the chosen `hosts`: a grant opens what lies
  // in it and nothing beside it.
  for (const filePath of [join(chosen, '../id_rsa'), '/proc/self/environ'])
    await expect(readFile(sandbox, { filePath, ...request })).rejects.toThrow('Access denied')
  await expect(listDir(sandbox, { dirPath: dirname(chosen), ...request })).rejects.toThrow('Access denied')
})

test('all edits of a call are made, or none', async () => {
  writeFileSync(join(room, 'endless.txt'), '')
  // Gives the file a size of 1.9 GB without writing that much, so the edit has to fail by size.
  truncateSync(join(room, 'endless.txt'), 1.9e9)
  const endless = editFile(sandbox, { filePath: 'endless.txt', search: 'a', replace: 'b', ...chat })
  await expect(endless).rejects.toThrow('File is too large')

  await write('edit.txt', 'one two two')
  const edit = (...edits: { search: string; replace: string }[]) =>
    editFile(sandbox, { filePath: 'edit.txt', edits, ...chat })
  const read = () => readFileSync(join(room, 'edit.txt'), 'utf8')
  // The first edit fits and gives `1 two two`; the second then finds `two` twice. The file still
  // has its old text, as nothing is written before all edits are through.
  await expect(edit({ search: 'one', replace: '1' }, { search: 'two', replace: '2' })).rejects.toThrow(
    'Edit 2: search text is not unique',
  )
  expect(read()).toBe('one two two')
  // `$&` must go in as plain text: `one two two` becomes `$& two two`, then `2 two`. Taken as a
  // pattern of `String.replace` it would insert `one` again, and the second search would find
  // nothing.
  expect(await edit({ search: 'one', replace: '$&' }, { search: '$& two', replace: '2' })).toEqual({ success: true })
  expect(read()).toBe('2 two')
  expect(await editFile(sandbox, { filePath: 'edit.txt', ...chat })).toMatchObject({ error: 'No edits provided' })
})

test('edits of one file that come at once are all there', async () => {
  await write('at-once.txt', 'one two three')
  symlinkSync(join(room, 'at-once.txt'), join(room, 'link-to-it.txt'))
  const edit = (search: string, filePath = 'at-once.txt') =>
    editFile(sandbox, { filePath, search, replace: search.toUpperCase(), ...chat })
  // One edit comes by a link, so turns must go by the real file, and one fails, which must not
  // hold up those behind it. Without turns, two edits could both start from `one two three`, and
  // the later write would undo the earlier.
  await Promise.all([edit('one'), edit('missing').catch(() => {}), edit('two', 'link-to-it.txt'), edit('three')])
  expect(readFileSync(join(room, 'at-once.txt'), 'utf8')).toBe('ONE TWO THREE')
})

test('pictures and previews come from rooms only, whatever links say', async () => {
  await write('picture.png', '0123456789')
  const picture = join(room, 'picture.png')
  const read = (filePath: string, maxBytes?: number) => readSandboxFileBytes(sandbox, { filePath, maxBytes })
  expect(await read(picture)).toEqual({ success: true, bytes: Buffer.from('0123456789') })
  expect(await read(picture, 5)).toEqual({ success: false, error: 'File is too large (10 bytes, max 5)' })
  symlinkSync(picture, join(room, 'linked.png'))
  expect(await read(join(room, 'linked.png'))).toMatchObject({ error: 'Access denied: symlinks not allowed' })
  // Unlike the tools of a chat, this reader doesn't accept folders granted for writing, though the
  // file exists there.
  expect(await read(join(project, 'a.txt'))).toMatchObject({ error: expect.stringContaining('outside sandbox') })
  // Here the link is in the middle of the path, where `lstat` of the last part sees nothing;
  // following the whole path shows that it leads out of the room.
  symlinkSync(base, join(room, 'folder'))
  expect(await read(join(room, 'folder/project/a.txt'))).toMatchObject({ success: false })
  expect(await read(room)).toMatchObject({ error: 'Access denied: path is not a regular file' })
})

test('reading and searching find nothing of another chat or of the program, also where nothing confines them', async () => {
  sandbox.initSandboxWithTempDir('other')
  await writeFile(sandbox, { filePath: 'tides.txt', content: 'high', sessionId: 'other' })
  // Nothing here creates `config.json`, and the answer is still a refusal, not ENOENT: the place
  // is judged before it is looked up.
  for (const path of ['../other/tides.txt', join(room, '../other/tides.txt'), join(base, 'data/config.json')]) {
    await expect(readFile(sandbox, { filePath: path, ...chat })).rejects.toThrow('Access denied')
    await expect(listDir(sandbox, { dirPath: dirname(path), ...chat })).rejects.toThrow('Access denied')
    await expect(searchFiles(sandbox, { dirPath: dirname(path), pattern: 'high', ...chat })).rejects.toThrow(
      'Access denied',
    )
  }
})

describe.runIf(available)('confined', () => {
  // Turns success and failure into one value to compare: a thrown error has no `success`, so its
  // message is returned.
  const read = async (text: string, offset?: number, limit?: number) => {
    await write('page.txt', text)
    const reply = await readFile(sandbox, { filePath: 'page.txt', offset, limit, ...chat }).catch(error => error)
    return reply.success ? [reply.content, reply.startLine, reply.endLine, reply.totalLines] : reply.message
  }

  test.each([
    ['every kind of line end', 'a\nb\r\nc\rd\n', undefined, undefined, ['a\nb\nc\nd', 1, 4, 4]],
    ['more lines than there are', 'a\n\nc', 2, 5000, ['\nc', 2, 3, 3]],
    ['a number out of range', 'a\nb\nc', -5, 0, ['a', 1, 1, 3]],
    ['an empty file', '', undefined, undefined, ['', 1, 0, 0]],
    ['a line behind the end', 'a', 2, undefined, 'Offset 2 is beyond end of file (1 lines total)'],
    ['a long line', 'ü'.repeat(3000), undefined, undefined, [`${'ü'.repeat(1997)}...`, 1, 1, 1]],
  ])('reads a page with %s', async (_, text, offset, limit, expected) => {
    expect(await read(text, offset, limit)).toEqual(expected)
  })

  test('a page is never larger than a model can take', async () => {
    const [content, , endLine, total] = (await read(`${'"'.repeat(1000)}\n`.repeat(100))) as [
      string,
      number,
      number,
      number,
    ]
    // The limit counts the text as JSON, where each quote and line end takes two characters: 22
    // lines make 22 × 2000 + 21 × 2 = 44,042, and one more would pass 45,000. `JSON.stringify`
    // adds the two outer quotes.
    expect([endLine, total]).toEqual([22, 100])
    expect(JSON.stringify(content).length).toBeLessThanOrEqual(45_002)
  })

  test('a folder is listed, and a missing file is told', async () => {
    for (let index = 0; index < 205; index++) writeFileSync(join(project, `f${index}`), 'x')
    const listing = await listDir(sandbox, { dirPath: project, ...chat })
    const rows = listing.success ? listing.content.split('\n') : []
    // 205 files and the earlier `a.txt` make 206 entries: 200 are shown, and one more row tells of
    // the other 6.
    expect(rows).toHaveLength(201)
    expect(rows[0]).toMatch(/^file\t\d+\t/)
    expect(rows.at(-1)).toBe('... 6 more entries')
    await expect(readFile(sandbox, { filePath: 'none', ...chat })).rejects.toThrow('ENOENT')
  })

  test('texts and files are found, but none of the program itself', async () => {
    await write('find/me.txt', 'the needle')
    expect(await searchFiles(sandbox, { pattern: 'needle', ...chat })).toEqual({
      success: true,
      content: 'find/me.txt:1:the needle',
    })
    writeFileSync(join(base, 'data/settings.json'), 'needle')
    // Searching the folder around the program's own is no error; what lies in `data` is just left
    // out of the matches.
    expect(await searchFiles(sandbox, { pattern: 'needle', dirPath: base, ...chat })).toEqual({
      success: true,
      content: '',
    })
  })
})
