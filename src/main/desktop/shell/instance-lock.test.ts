/*
 * Starts several copies within one process, over real sockets in a temporary folder. `start` tells
 * whether a copy got the lock; the locks it got and the arguments handed to them are gathered in
 * two shared lists, which are emptied after each test.
 */
import { once } from 'node:events'
import { linkSync, mkdirSync, mkdtempSync, renameSync, rmSync, utimesSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type InstanceLock, lockInstance } from './instance-lock'

let folder: string
const locks: InstanceLock[] = []
const taken: string[][] = []

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'parlane-lock-'))
})
afterEach(() => {
  for (const lock of locks.splice(0)) lock.release()
  taken.length = 0
  rmSync(folder, { recursive: true, force: true })
})

async function start(userData: string, ...args: string[]): Promise<boolean> {
  // `push` returns the new length, at least 1, so a running copy here always accepts the
  // arguments.
  const lock = await lockInstance(userData, args, given => taken.push(given) > 0)
  if (lock) locks.push(lock)
  return lock !== null
}

test('a second start hands its arguments over, until the first lets go', async () => {
  expect(await start(folder)).toBe(true)
  expect(await start(folder, 'parlane://mcp/install', 'ä b')).toBe(false)
  expect(taken).toEqual([['parlane://mcp/install', 'ä b']])
  // Taken off the list as well, so that the clean-up does not release it a second time.
  locks.pop()?.release()
  expect(await start(folder)).toBe(true)
})

test('a folder whose path is too long for a socket has a lock of its own', async () => {
  // The 100 letters alone take the socket's path over the limit, so it lies in another folder
  // under a name hashed from this one.
  const long = join(folder, 'x'.repeat(100))
  expect(await start(long)).toBe(true)
  expect(await start(long)).toBe(false)
  expect(await start(folder)).toBe(true)
})

test('of many starts at once after a crash, one gets the lock and hears of all others', async () => {
  for (let round = 0; round < 20; round++) {
    const userData = join(folder, String(round))
    await leaveSocketBehind(userData)
    const results = await Promise.all(['a', 'b', 'c', 'd', 'e'].map(name => start(userData, name)))
    expect(results.filter(Boolean)).toHaveLength(1)
    // Four of five starts handed over their one name each; `splice` also empties the list for the
    // next round.
    expect(taken.splice(0)).toHaveLength(4)
  }
})

test('a start that crashed while it took the lock does not keep others out', async () => {
  const guard = join(folder, 'instance.sock.guard')
  // A folder blocks the exclusive creation of the guard just as a file does.
  mkdirSync(guard)
  // Dated 1970, the guard is far older than five seconds: the first try removes it and the next
  // takes the lock.
  utimesSync(guard, new Date(0), new Date(0))
  expect(await start(folder)).toBe(true)
})

/** The file stays when its process is killed. */
async function leaveSocketBehind(userData: string): Promise<void> {
  mkdirSync(userData)
  const path = join(userData, 'instance.sock')
  const server = createServer().listen(path)
  await once(server, 'listening')
  // Closing a server deletes its socket file. The second link outlives that and is moved back,
  // which leaves a socket where nobody listens.
  linkSync(path, `${path}.kept`)
  server.close()
  await once(server, 'close')
  renameSync(`${path}.kept`, path)
}
