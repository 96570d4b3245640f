import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, onTestFinished, test } from 'vitest'
import { DOMMatrixPolyfill, ImageDataPolyfill } from '../documents/files/parsing/canvas-substitutes'
import { migrateLegacyKnowledgeBaseDatabase } from '../documents/knowledge-base/legacy-database'
import { getParlaneQaPreflight } from '../environment/qa-run-mode'
import { getLinuxRuntimeFlags } from './linux-flags'
import { getMainRuntimePolicy } from './runtime-policy'

describe('the QA run mode', () => {
  // A valid run without a task root. The cases below spread their changes over it, and an
  // undefined value there takes a variable away.
  const environment = { PARLANE_QA: '1', PARLANE_QA_TASK_ID: 'task-1' }
  // Covers both ways to write an argument, with the value following or after "=". The profile path
  // must also come out resolved: /data/../profile becomes /profile.
  const args = ['--remote-debugging-port', '9222', '--user-data-dir=/data/../profile']

  test('gives the run its port, profile and folders, and keeps it apart from the desktop', () => {
    const root = '/tasks/parlane-qa/group/other-1'
    expect(getParlaneQaPreflight(args, { ...environment, PARLANE_QA_TASK_ROOT: root })).toMatchObject({
      launchArguments: { cdpPort: 9222, userDataDir: '/profile' },
      paths: { taskRoot: root, mainLogFile: `${root}/logs/main.log`, sandboxTmpRoot: `${root}/parlane-sandbox/tmp` },
      runtime: { enabled: true, taskId: 'task-1' },
    })
    expect(getMainRuntimePolicy(environment)).toMatchObject({ createTray: false, requestSingleInstanceLock: false })
  })

  test('is off for any other value than "1"', () => {
    // Only "1" turns the mode on, unlike the Linux flags, where "true" counts as well. The empty
    // argument list shows that port and profile are not demanded while it is off.
    expect(getParlaneQaPreflight([], { PARLANE_QA: 'true' })).toEqual({
      launchArguments: null,
      paths: null,
      runtime: { enabled: false, taskId: null },
    })
    expect(getMainRuntimePolicy({})).toMatchObject({ createTray: true, requestSingleInstanceLock: true })
  })

  const PORT = 'PARLANE_QA=1 requires --remote-debugging-port with a port between 1 and 65535'
  const ROOT = 'PARLANE_QA_TASK_ROOT must be an absolute task directory under a parlane-qa namespace'
  // The bad ports stand before the valid 9222 of `args`, so a good port later in the list must not
  // make up for them. The relative profile replaces the good one, as `slice(0, 2)` keeps just the
  // port and its value.
  test.each([
    ['no task', args, { PARLANE_QA_TASK_ID: undefined }, 'PARLANE_QA_TASK_ID is required when PARLANE_QA=1'],
    ['an odd task', args, { PARLANE_QA_TASK_ID: '../x' }, 'PARLANE_QA_TASK_ID must be 1-128 characters'],
    ['port 0', ['--remote-debugging-port=0', ...args], {}, PORT],
    ['port 65536', ['--remote-debugging-port=65536', ...args], {}, PORT],
    ['a port with a letter', ['--remote-debugging-port=92x', ...args], {}, PORT],
    ['a relative profile', [...args.slice(0, 2), '--user-data-dir=x'], {}, 'an absolute profile path'],
    ['a relative root', args, { PARLANE_QA_TASK_ROOT: 'parlane-qa/x' }, ROOT],
    ['a root without the namespace', args, { PARLANE_QA_TASK_ROOT: '/home/ann' }, ROOT],
    ['the namespace itself', args, { PARLANE_QA_TASK_ROOT: '/tmp/parlane-qa' }, ROOT],
  ])('refuses %s', (_, given, changes, message) => {
    // Given a string, `toThrow` looks for it within the message, so a case may name just a part.
    expect(() => getParlaneQaPreflight(given, { ...environment, ...changes })).toThrow(message)
  })
})

// The last pair holds disableGpu, then disableDevShmUsage.
test.each([
  ['a desktop', { DISPLAY: ':0' }, false, [false, false]],
  ['no display', {}, false, [true, false]],
  ['a container', { WAYLAND_DISPLAY: 'w' }, true, [true, true]],
  ['an automated run', { DISPLAY: ':0', CI: ' Yes ' }, false, [true, true]],
  ['an automated run that forces graphics', { CI: '1', PARLANE_FORCE_GPU: 'on' }, false, [false, true]],
  ['graphics turned off', { DISPLAY: ':0', PARLANE_DISABLE_GPU: 'true' }, false, [true, false]],
])('on %s the browser does without what is missing', (_, environment, container, [disableGpu, disableDevShmUsage]) => {
  // The container check is replaced, so that the result does not depend on the machine that runs
  // the tests.
  expect(getLinuxRuntimeFlags(environment, () => container)).toEqual({ disableGpu, disableDevShmUsage })
})

describe('the knowledge-base database of earlier versions', () => {
  const prepare = (files: Record<string, string>) => {
    const folder = mkdtempSync(join(tmpdir(), 'parlane-move-'))
    // Runs when the test ends, passed or failed, so no folder stays behind.
    onTestFinished(() => rmSync(folder, { recursive: true }))
    for (const [path, text] of Object.entries(files)) {
      // The ".." leads to the parent of the file, so each path brings the folders it needs.
      mkdirSync(join(folder, path, '..'), { recursive: true })
      writeFileSync(join(folder, path), text)
    }
    return folder
  }

  test('moves with its companions; a move that was cut off is taken up again', async () => {
    // The main file and its log wait in the old folder, and "lo" is the beginning of that log from
    // a copy that broke off. The -shm file exists in the new folder only.
    const folder = prepare({
      'databases/parlane_kb.db': 'main',
      'databases/parlane_kb.db-wal': 'log',
      'parlane-databases/parlane_kb.db-shm': 'there already',
      'parlane-databases/parlane_kb.db-wal.copying': 'lo',
    })
    await migrateLegacyKnowledgeBaseDatabase(folder)
    const read = (name: string) => readFileSync(join(folder, 'parlane-databases', name), 'utf8')
    // The log must come out whole as "log", neither left at "lo" nor appended to it.
    expect(read('parlane_kb.db') + read('parlane_kb.db-wal')).toBe('mainlog')
    // The report speaks of the old folder: -shm is missing there, whatever the new folder held,
    // and this does not keep the move from being completed.
    expect(JSON.parse(read('parlane_kb_migration_debug.txt'))).toMatchObject({
      status: 'completed',
      files: { '<main-db>': { status: 'copied' }, '-wal': { status: 'copied' }, '-shm': { status: 'missing-source' } },
    })
    // The files are copied, so the old database stays where it was.
    expect(existsSync(join(folder, 'databases/parlane_kb.db'))).toBe(true)
  })

  test('never gets the log that an earlier, failed move has left', async () => {
    const folder = prepare({
      'databases/parlane_kb.db': 'of today, closed well, without a log',
      'parlane-databases/parlane_kb.db-wal': 'log of last week',
    })
    await migrateLegacyKnowledgeBaseDatabase(folder)
    // The full listing proves that the old log is gone. A write-ahead log belongs to the database
    // it was written for and must not lie beside another.
    expect(readdirSync(join(folder, 'parlane-databases'))).toEqual(['parlane_kb.db', 'parlane_kb_migration_debug.txt'])
  })

  test('stays when the new one is there; a copy that fails leaves no main file', async () => {
    const done = prepare({ 'databases/parlane_kb.db': 'old', 'parlane-databases/parlane_kb.db': 'new' })
    await migrateLegacyKnowledgeBaseDatabase(done)
    // With a main file in the new folder nothing is done at all: not even a report is written.
    expect(readdirSync(join(done, 'parlane-databases'))).toEqual(['parlane_kb.db'])

    // This path turns the -wal into a folder, which can't be copied as a file, so the move fails
    // although the main file is fine.
    const failing = prepare({ 'databases/parlane_kb.db': 'main', 'databases/parlane_kb.db-wal/folder': '' })
    await expect(migrateLegacyKnowledgeBaseDatabase(failing)).rejects.toThrow()
    // A main file left here would pass for a finished move, as in the case above, and the next
    // attempt would do nothing.
    expect(readdirSync(join(failing, 'parlane-databases'))).toEqual(['parlane_kb_migration_debug.txt'])
  })
})

test('drawing classes without a drawing surface hold what they are given', () => {
  // Two by three pixels of four bytes each make 24, all zero.
  expect(new ImageDataPolyfill(2, 3).data).toEqual(new Uint8ClampedArray(24))
  expect(new ImageDataPolyfill(-2, 3).data).toHaveLength(0)
  // Six numbers are a to f of a flat matrix: 10 and 20 land in m41 and m42, and e is another name
  // for m41.
  expect(new DOMMatrixPolyfill([2, 0, 0, 2, 10, 20])).toMatchObject({ m11: 2, m22: 2, m33: 1, m41: 10, m42: 20, e: 10 })
  // Sixteen numbers fill the matrix four at a time, so a and b come from the first four, c and d
  // from the second, e and f from the last.
  const rows = [1, 2, 0, 0, 3, 4, 0, 0, 0, 0, 1, 0, 5, 6, 0, 1]
  expect(new DOMMatrixPolyfill(rows)).toMatchObject({ a: 1, b: 2, c: 3, d: 4, e: 5, f: 6, m44: 1 })
  // A text that holds no matrix gives the identity instead of an error.
  expect(new DOMMatrixPolyfill('none')).toMatchObject({ a: 1, d: 1, m33: 1, m12: 0 })
})
