/*
 * Checks which named files are opened, which are only shown in their folder and which are refused.
 * Real files, links and two rooms are set up once in a temporary folder, and the cases only read
 * them. A fake shell records what would have been opened.
 */
import { mkdirSync, mkdtempSync, realpathSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { afterAll, expect, test, vi } from 'vitest'
import { openNamedFile, readNamedFile } from './named-files'
import { Sandbox } from './sandbox'

/**
 * Resolved at once, because the answers are paths free of links and are compared with paths built
 * from this one.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-named-')))
vi.stubEnv('TMPDIR', base)
for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
afterAll(() => rmSync(base, { recursive: true }))

const sandbox = new Sandbox(join(base, 'data'))
const project = join(base, 'project')
const openRoom = (id: string) => {
  const room = sandbox.initSandboxWithTempDir(id)
  if (!room.success) throw new Error(room.error)
  return room.workingDirectory
}
const [room, otherRoom] = ['own', 'other'].map(openRoom) as [string, string]
mkdirSync(join(project, 'src'), { recursive: true })
mkdirSync(join(base, 'data'))
for (const path of ['notes.md', 'run.sh', 'page.html', 'src/tides.js']) writeFileSync(join(project, path), 'a')
for (const path of [join(room, 'report.txt'), join(otherRoom, 'a.txt'), join(base, 'a.txt')]) writeFileSync(path, 'a')
symlinkSync(join(base, 'a.txt'), join(project, 'outside.txt'))
// The name looks like a text, but it leads to a script. The file at the end of the link decides,
// so it is only shown.
symlinkSync(join(project, 'run.sh'), join(project, 'harmless.txt'))

const open = async (path: string) => {
  const shell = { openFile: vi.fn(), showInFolder: vi.fn() }
  await openNamedFile(sandbox, { paths: [path], sessionId: 'own', workingDirectories: [project] }, shell)
  // A function that wasn't called leaves undefined, which toEqual treats like a missing key. So an
  // empty object below means that neither was called.
  const [[opened] = [], [shown] = []] = [shell.openFile.mock.calls[0], shell.showInFolder.mock.calls[0]]
  return { opened, shown }
}

// The files named "a.txt" do exist, so they are refused for where they lie and not for being
// absent.
test.each([
  ['report.txt', { opened: join(room, 'report.txt') }],
  ['notes.md', { opened: join(project, 'notes.md') }],
  [pathToFileURL(join(project, 'notes.md')).href, { opened: join(project, 'notes.md') }],
  ['src/tides.js', { shown: join(project, 'src/tides.js') }],
  ['page.html', { shown: join(project, 'page.html') }],
  ['harmless.txt', { shown: join(project, 'run.sh') }],
  ['src', { shown: join(project, 'src') }],
  ['outside.txt', {}],
  ['../a.txt', {}],
  [join(base, 'a.txt'), {}],
  [join(otherRoom, 'a.txt'), {}],
  ['file://evil.example/share/notes.md', {}],
  ['gone.txt', {}],
])('%s does %o', async (path, expected) => expect(await open(path)).toEqual(expected))

test('nothing is read from elsewhere', async () => {
  const read = (path: string) =>
    readNamedFile(sandbox, { paths: [path], sessionId: 'own', workingDirectories: [project] })
  expect(await read('notes.md')).toMatchObject({ success: true })
  expect(await read('outside.txt')).toMatchObject({ success: false })
})
