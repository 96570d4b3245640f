/*
 * Checks which paths file tools may write to, on a real tree of folders and links in the system's
 * temporary folder. The tree is laid once, before the first test, and the room with its grants is
 * taken from it then, so a test that moves a folder has to put it back. Other tests use the same
 * base to see which working folders are cleaned up and where the program makes its own.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { cleanupStaleSandboxDirs, getSandboxFolders } from './sandbox-folders'
import { createWritePathGrant, isUnsafeResolvedPath } from './write-grants'
import { validateSessionWritePath } from './write-paths'

/**
 * The system's temporary folder may itself be reached by a link. Answers come with all links
 * followed, so expected paths match only if the base is resolved, too.
 */
const base = realpathSync(mkdtempSync(join(tmpdir(), 'parlane-paths-')))
afterAll(() => rmSync(base, { recursive: true }))
const [work, project, elsewhere] = ['work', 'project', 'elsewhere'].map(name => join(base, name)) as [
  string,
  string,
  string,
]
for (const folder of [work, join(project, 'Parlane'), join(elsewhere, 'deep')]) mkdirSync(folder, { recursive: true })
// Four kinds of link: to a folder that exists, to nothing yet, to a protected file under a
// harmless name, and to itself. The second and the last can't be resolved by `realpath`.
symlinkSync(elsewhere, join(work, 'out'))
symlinkSync(join(elsewhere, 'not-there'), join(work, 'planted'))
symlinkSync(join(project, '.env'), join(project, 'alias'))
symlinkSync('loop', join(work, 'loop'))
writeFileSync(join(project, '.env'), '')

/**
 * The program's own data lies inside a granted folder here, so that its refusal can't come from
 * lying outside.
 */
const room = {
  workingDirectoryGrant: createWritePathGrant(work),
  userWriteGrants: [createWritePathGrant(project)],
  folders: { userData: join(project, 'Parlane'), temporary: base },
}
const judge = async (path: string, userWriteGrants = room.userWriteGrants) => {
  const result = await validateSessionWritePath({ ...room, userWriteGrants }, join(base, path))
  return result.valid ? result.canonicalTarget : result.error
}

const OUTSIDE = 'Invalid path: outside sandbox or granted working directories'
const PROTECTED = 'Write access denied for protected file'
// An expected value with a space is an error message, any other a path below the base. The same
// name can differ by folder: `.env` passes in the working folder and is refused in the granted
// one.
test.each([
  ['work/.env', 'work/.env'],
  ['work/new/folder/file', 'work/new/folder/file'],
  ['project/.git/HEAD', 'project/.git/HEAD'],
  ['project/.ENV', 'project/.ENV'],
  ['project/.env', PROTECTED],
  ['project/app/.env.local', PROTECTED],
  ['project/.env.production/notes', PROTECTED],
  ['project/alias', PROTECTED],
  ['project/.git/hooks/pre-commit', PROTECTED],
  ['project/.git/config', PROTECTED],
  ['project/sub/.git/config', PROTECTED],
  ['project/sub/.git/modules/lib/hooks/post-checkout', PROTECTED],
  ['project/.git/commondir', PROTECTED],
  ['project/sub/.git', PROTECTED],
  ['project/Parlane/config.json', PROTECTED],
  ['work/.Parlane-attachment-seeds.json. ', PROTECTED],
  ['elsewhere/file', OUTSIDE],
  ['work/../elsewhere/file', OUTSIDE],
  ['work/out/deep/file', OUTSIDE],
  ['work/planted', OUTSIDE],
  ['work/planted/file', OUTSIDE],
  ['work/loop', OUTSIDE],
])('a file tool that writes %s gets: %s', async (path, expected) =>
  expect(await judge(path)).toBe(expected.includes(' ') ? expected : join(base, expected)),
)

test('a folder that was replaced since it was granted is granted no more', async () => {
  expect(await judge('elsewhere/file', [])).toBe('Invalid path: outside sandbox')
  // The grant keeps the resolved path of the old folder. Through the link `project/file` now leads
  // to `elsewhere/file`, which is below no granted root.
  renameSync(project, `${project}-old`)
  symlinkSync(elsewhere, project)
  expect(await judge('project/file')).toBe(OUTSIDE)
  // Removes just the link; `elsewhere` stays.
  rmSync(project)
  renameSync(`${project}-old`, project)
})

test.each([
  ['/', true],
  ['', true],
  [homedir(), true],
  [dirname(homedir()), true],
  ['/usr/share', true],
  ['/var/lib', true],
  ['/var/home', true],
  ['/var/home/ann/project', false],
  ['/srv/project', false],
])('%s is no folder to grant: %s', (path, unsafe) => expect(isUnsafeResolvedPath(path)).toBe(unsafe))

test('working folders go after a week without use, and nothing else does', async () => {
  const temporary = join(base, 'chats')
  for (const [name, days] of [
    ['new', 6],
    ['old', 8],
    ['used', 8],
  ] as const) {
    mkdirSync(join(temporary, name, 'files'), { recursive: true })
    // Comes after `files` is made, as a new entry would set the folder's time to now.
    utimesSync(join(temporary, name), new Date(), new Date(Date.now() - days * 86_400_000))
  }
  await cleanupStaleSandboxDirs(temporary, name => name === 'used')
  expect(['new', 'old', 'used'].filter(name => existsSync(join(temporary, name)))).toEqual(['new', 'used'])
})

test('folders that somebody else prepared are not used', () => {
  // `tmpdir()` reads this variable, so the link below takes the usual name and the one with the
  // user's number is left.
  vi.stubEnv('TMPDIR', base)
  symlinkSync(elsewhere, join(base, 'parlane-sandbox'))
  const own = join(base, `parlane-sandbox-${process.getuid?.()}`)
  expect(getSandboxFolders(base).temporary).toBe(own)
  rmSync(own, { recursive: true })
  writeFileSync(own, '')
  expect(() => getSandboxFolders(base)).toThrow('Somebody else has taken')
  vi.unstubAllEnvs()
})
