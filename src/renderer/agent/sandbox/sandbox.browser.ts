/*
 * Checks how a chat comes by its sandbox and which paths lead into it. The platform calls are
 * replaced by mocks that make a room, report the home folder and name the room of a chat, so no
 * real sandbox is needed. The path tests also set the user agent, because the same path can mean
 * different things on Linux and Windows.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { platform } from '../../platform/desktop/platform'
import { LocalSandboxProvider } from './sandbox-provider'
import {
  isAcceptedUserWorkingDir,
  isInsideWorkingDirectories,
  remapPhantomHomePath,
  resolveToolPath,
  shouldUseSandbox,
} from './tool-paths'

const init = vi.fn()

beforeEach(() => {
  // The mock is shared by the tests, so its calls and any one-time answers are cleared before
  // each; the call counts below rely on that.
  init.mockReset().mockImplementation(async ({ workingDirectories }) => {
    // The delay keeps a first init under way while a second one asks, which is the case that
    // LocalSandboxProvider has to queue.
    await new Promise(resolve => setTimeout(resolve, 5))
    // Plays a main process that refuses folders under /root but still makes the room.
    const accepted = workingDirectories.filter((directory: string) => !directory.startsWith('/root'))
    return { success: true, workingDirectory: '/tmp/parlane-sandbox/a', acceptedWorkingDirectories: accepted }
  })
  vi.spyOn(platform, 'sandboxInitTemp').mockImplementation(init)
  vi.spyOn(platform, 'sandboxStatus').mockResolvedValue({
    state: 'initialized',
    workingDirectory: null,
    platform: 'linux',
    homeDirectory: '/home/user',
  })
  vi.spyOn(platform, 'sandboxResolveWorkingDir').mockImplementation(async chat => ({
    workingDirectory: `/var/rooms/${chat}`,
  }))
})

const on = (system: string) => vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(`Mozilla/5.0 (${system})`)

test('a chat gets one room, however many tools ask for it, and a new one for other folders', async () => {
  const provider = new LocalSandboxProvider()
  provider.setExtraWritableDirs(['/project'])
  // The second call finds an initialization under way, waits for it, looks again and sees the
  // binding it wanted, so it returns without asking the platform.
  const both = await Promise.all([provider.init('a'), provider.init('a')])
  expect(both.map(({ success }) => success)).toEqual([true, true])
  expect(init).toHaveBeenCalledTimes(1)

  provider.setExtraWritableDirs(['/project', '/root/x'])
  // The folders have changed, so "a" is bound anew. "b" waits for that, finds the binding of
  // another chat and makes its own, which gives the calls a, a, b.
  await Promise.all([provider.init('a'), provider.init('b')])
  expect(init.mock.calls.map(([{ sessionId }]) => sessionId)).toEqual(['a', 'a', 'b'])
  expect(provider.sessionId).toBe('b')
  expect(provider.getAcceptedExtraWritableDirs()).toEqual(['/project'])

  // Binding drops the old room before it asks for the new one. A failure therefore leaves no
  // session bound, not "b", and the next init can try again.
  init.mockRejectedValueOnce(new Error('Busy'))
  await expect(provider.init('c')).rejects.toThrow('Busy')
  expect(provider.sessionId).toBeUndefined()
  expect((await provider.init('c')).success).toBe(true)
})

// The prefix and the slash after it are cut off, and an empty rest becomes ".". "/home/users"
// shares letters with "/home/user" but isn't inside it. A real home is no phantom, even if given
// with a slash at its end.
test.each([
  ['X11; Linux', '~/a.py', undefined, 'a.py'],
  ['X11; Linux', '~', undefined, '.'],
  ['X11; Linux', '/home/user/project/a.py', undefined, 'project/a.py'],
  ['X11; Linux', '/home/users/a.py', undefined, '/home/users/a.py'],
  ['X11; Linux', '/home/user/a', '/home/user/', '/home/user/a'],
  ['X11; Linux', '/home/sandbox/a', '/home/user', 'a'],
  ['X11; Linux', '/mnt/data/x.csv', undefined, '/mnt/data/x.csv'],
  ['Windows NT 10.0', '/mnt/data/x.csv', undefined, 'x.csv'],
])('on %s a model that writes %s (home %s) means %s', (system, path, home, meant) => {
  on(system)
  expect(remapPhantomHomePath(path, home)).toBe(meant)
})

// Dots are resolved before comparing: "/var/rooms/a/../b" is the room of another chat, and
// "/tmp/../etc/passwd" is "/etc/passwd".
test.each([
  ['notes.md', true],
  ['/var/rooms/a/x', true],
  ['/var/rooms/a/../b', false],
  ['/tmp', true],
  ['/tmp/../etc/passwd', false],
  ['/project/a', true],
  ['/project/../secret', false],
  ['/workshop', false],
  ['/home/ann/notes.md', false],
])('%s is for the room of the chat: %s', async (path, expected) => {
  on('X11; Linux')
  // "/" and "" among the folders must count for nothing, else "/workshop" would be let in.
  const context = {
    provider: new LocalSandboxProvider(),
    sessionId: 'a',
    userWorkingDirectories: ['/project/', '/', ''],
  }
  expect(await shouldUseSandbox(context, path)).toBe(expected)
  expect(await shouldUseSandbox({ ...context, provider: undefined }, path)).toBe(false)
})

test('only folders that the main process has accepted are written unasked', async () => {
  on('X11; Linux')
  const provider = new LocalSandboxProvider()
  // Set before the first check, since that check makes the room through init and the accepted
  // folders come from its reply.
  provider.setExtraWritableDirs(['/project', '/root/x'])
  const context = { provider, sessionId: 'a', userWorkingDirectories: ['/project', '/root/x'] }
  expect(await isAcceptedUserWorkingDir(context, '/project/a')).toBe(true)
  expect(await isAcceptedUserWorkingDir(context, '/root/x/a')).toBe(false)
})

test('a folder that only models know is taken for the room, unless it is the home of the user', async () => {
  on('X11; Linux')
  // The mocked status names /home/user as the real home, so this path stays. The next one is
  // remapped without asking for the status.
  expect(await resolveToolPath('/home/user/a')).toBe('/home/user/a')
  expect(await resolveToolPath('/home/sandbox/a')).toBe('a')
})

test('on Windows letters and slashes don’t matter, and a whole drive is no working directory', () => {
  on('Windows NT 10.0')
  expect(isInsideWorkingDirectories(['C:\\Project'], 'c:/project/SUB/f.txt')).toBe(true)
  // A folder is compared with a backslash after it, so "C:\Projects" is not inside "C:\Project".
  expect(isInsideWorkingDirectories(['C:\\Project'], 'C:\\Projects')).toBe(false)
  expect(isInsideWorkingDirectories(['D:\\', '\\\\server\\share'], 'D:\\x')).toBe(false)
})
