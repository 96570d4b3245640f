import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { giveEnoughTime } from '../../../../tests/enough-time'
import { runRipgrepSearch } from './ripgrep'

const root = mkdtempSync(join(tmpdir(), 'parlane-search-'))
afterAll(() => rmSync(root, { recursive: true }))
const numbers = Array.from({ length: 50 }, (_, i) => `number ${i}`).join('\n')
const files = {
  'one.txt': 'first\nüber a.c --files\n',
  'two.md': 'abc',
  'many/1': numbers,
  'many/2': numbers,
  'many/3': numbers,
  '.github/flow.yml': 'hidden',
  'deep/node_modules/x.txt': 'über hidden',
  '.git/config': 'über hidden',
}
for (const [name, text] of Object.entries(files)) {
  mkdirSync(dirname(join(root, name)), { recursive: true })
  writeFileSync(join(root, name), text)
}

test.each([
  ['plain text', { pattern: 'a.c' }, 'one.txt:2:über a.c --files'],
  ['a pattern', { pattern: '^a.c$', regex: true }, 'two.md:1:abc'],
  ['what looks like an option', { pattern: '--files' }, 'one.txt:2:über a.c --files'],
  ['some files only', { pattern: 'a', include: '*.md' }, 'two.md:1:abc'],
  ['what a broken pattern would be', { pattern: '(' }, ''],
  ['hidden files, but none of packages and git', { pattern: 'den' }, '.github/flow.yml:1:hidden'],
])('finds %s', async (_, request, content) =>
  expect(await runRipgrepSearch({ root, ...request })).toEqual({ success: true, content }),
)

test('a broken pattern, a missing folder and a file in place of one are told', async () => {
  const broken = { success: false, error: expect.stringContaining('unclosed group') }
  expect(await runRipgrepSearch({ root, pattern: '(', regex: true })).toEqual(broken)
  const search = (name: string) => runRipgrepSearch({ root: join(root, name), pattern: 'x' })
  expect(await search('none')).toEqual({ success: false, error: expect.stringMatching(/no such file.*none'/) })
  expect(await search('one.txt')).toEqual({ success: false, error: `Not a folder: ${root}/one.txt` })
})

test('a hundred results are enough, and the rest is not waited for', async () => {
  const result = await runRipgrepSearch({ root, pattern: 'number' })
  expect(result.success && result.content.split('\n')).toHaveLength(100)
  expect(JSON.stringify(result)).not.toContain('time limit')
})

/** Stands in for a search that takes its time. */
const slowly = async () => ({
  command: ['bash', '-c', 'echo ./found; printf "\\303"; sleep .1; printf "\\274\\n"; sleep 1000'],
})

test('a search that takes too long gives what it found, and one that is stopped fails', async () => {
  const run = (timeoutMs: number) => runRipgrepSearch({ root, pattern: 'x' }, { prepareCommand: slowly, timeoutMs })
  const late = await giveEnoughTime(run, result => result.success && result.content.includes('ü'))
  expect(late).toEqual({ success: true, content: 'found\nü\n... [search stopped after time limit]' })
  const options = { prepareCommand: slowly, signal: AbortSignal.timeout(300) }
  expect(await runRipgrepSearch({ root, pattern: 'x' }, options)).toMatchObject({ success: false })
})

test('a folder that could not be read takes nothing from what was found', async () => {
  const partly = async () => ({ command: ['bash', '-c', 'echo found; echo "no entry" >&2; exit 2'] })
  const result = await runRipgrepSearch({ root, pattern: 'x' }, { prepareCommand: partly })
  expect(result).toEqual({ success: true, content: 'found' })
})
