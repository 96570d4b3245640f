/*
 * Starts real programs through bash and looks them up with `ps` to see what is left of their
 * trees. Each case uses a number of its own as a mark in the command line, so that one does not
 * find the processes of another. The cases cover ending a tree, the sudden death of the program
 * that started it, background work, and a program that does not exist.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { startProcessTree } from './end-process-tree'

/** The processes with this word in their command line. */
const running = (word: string) =>
  execFileSync('ps', ['-eo', 'args='], { encoding: 'utf8' })
    .split('\n')
    .filter(line => line.includes(word))

/**
 * Each row has the end of the title, the code for bash and the word to search for.
 */
const trees = [
  ['below a program that leads a group of its own', 'timeout 1000 sleep 4001.1', '4001.1'],
  ['in a session of its own', 'setsid sleep 4001.2 & wait', '4001.2'],
  ['that ignores signals', `trap '' TERM; sleep 4001.3; sleep 4001.3`, '4001.3'],
  ['that has left its parents', '(setsid sleep 4001.4 &) ; sleep 1000', '4001.4'],
] as const

test.each(trees)('a process %s has ended when the end of its tree is told', async (_, code, word) => {
  // A grace of 500 makes the watcher wait five rounds of a tenth of a second before it kills.
  const tree = startProcessTree(['bash', '-c', code], { grace: 500 })
  // Without seeing the process run first, the empty list at the end would prove nothing.
  await expect.poll(() => running(word)).not.toEqual([])
  await tree.end()
  expect(running(word)).toEqual([])
})

test('a program killed right after it started something leaves nothing behind', async () => {
  // As JSON, the address becomes a quoted string that fits into the code below.
  const module = JSON.stringify(new URL('end-process-tree.ts', import.meta.url).href)
  const code = `const { startProcessTree } = await import(${module})
    startProcessTree(['bash', '-c', 'setsid sleep 4001.5 & sleep 4001.5'])
    process.kill(process.pid, 'SIGKILL')`
  // Needs a process of its own, as the code kills the one it runs in.
  const program = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', code], { stdio: 'inherit' })
  expect(await once(program, 'exit')).toEqual([null, 'SIGKILL'])
  // Polled, because the watcher is still cleaning up after the program has gone and there is no
  // `end` to wait for.
  await expect.poll(() => running('4001.5')).toEqual([])
})

test('what a finished program left in the background runs on until it is ended', async () => {
  const tree = startProcessTree(['bash', '-c', 'sleep 4001.6 & exit 3'])
  expect(await once(tree.root, 'exit')).toEqual([3, null])
  // Time in which a wrongly ended background program would disappear.
  await setTimeout(300)
  expect(running('4001.6')).not.toEqual([])
  await tree.end()
  expect(running('4001.6')).toEqual([])
  await tree.end() // once more does no harm
})

test('nobody watches a program any longer than it runs', async () => {
  const tree = startProcessTree(['bash', '-c', '(sleep 1; echo 4001.7) & exit 3'])
  // Unread output would keep the streams from ending, and "close" would never come.
  tree.root.stdout.resume()
  tree.root.stderr.resume()
  expect(await once(tree.root, 'close')).toEqual([3, null])
  // The watcher carries the same command line as the shell it came from, so this shows that it has
  // gone as well.
  expect(running('4001.7')).toEqual([])
})

test('a program that is not there says so, and can be ended', async () => {
  const tree = startProcessTree(['no-such-program'])
  // Listens before waiting for the text, as the exit could otherwise be missed.
  const exit = once(tree.root, 'exit')
  const [text] = await once(tree.root.stderr.setEncoding('utf8'), 'data')
  expect(text).toContain('exec: no-such-program: ') // and why, in the language of the system
  expect(await exit).toEqual([127, null])
  await tree.end()
})
