import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { sanitizeText } from '../../../shared/crash-reports/sanitize'
import {
  cleanupStaleCommandOutputCaptures,
  createCommandOutputCapture,
  createCommandOutputCapturePath,
} from './capture'
import {
  buildOperationFinishLog,
  buildOperationStartLog,
  operationTextPreview,
  redactOperationText,
} from './operation-log'
import { headTruncate, tailTruncate } from './truncate'

const base = mkdtempSync(join(tmpdir(), 'parlane-output-'))
afterAll(() => rmSync(base, { recursive: true }))

const long = Buffer.alloc(7000, 'x')

test('a long output stays in a private file, with a heading wherever the stream changes', async () => {
  const path = createCommandOutputCapturePath(join(base, 'new', 'captures'), 'call/../x y')
  expect(path).toMatch(/captures\/call----x-y-[\da-f-]{36}\.txt$/)
  const capture = createCommandOutputCapture(path)
  capture.append('stdout', long)
  capture.append('stderr', Buffer.from('oh'))
  capture.append('stdout', Buffer.from('end'))
  expect(await capture.finish()).toBe(path)
  expect(readFileSync(path, 'utf8')).toBe(`STDOUT\n======\n${long}\n\nSTDERR\n======\noh\n\nSTDOUT\n======\nend`)
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(statSync(join(path, '..')).mode & 0o777).toBe(0o700)
})

test('a short output leaves no file, and no file that was there is touched', async () => {
  const short = createCommandOutputCapture(join(base, 'short.txt'))
  short.append('stdout', long.subarray(0, 6000))
  short.append('stderr', long.subarray(0, 6000))
  expect(await short.finish()).toBeUndefined()
  expect(existsSync(join(base, 'short.txt'))).toBe(false)

  writeFileSync(join(base, 'taken.txt'), 'mine')
  const taken = createCommandOutputCapture(join(base, 'taken.txt'))
  taken.append('stdout', long)
  expect(await taken.finish()).toBeUndefined()
  expect(taken.isFailed).toBe(true)
  expect(readFileSync(join(base, 'taken.txt'), 'utf8')).toBe('mine')
})

test('captures go after a week, and nothing else does', async () => {
  const folder = join(base, 'old')
  mkdirSync(join(folder, 'folder.txt'), { recursive: true })
  const now = Date.now()
  for (const [name, days] of [
    ['new.txt', 6],
    ['old.txt', 8],
    ['old.log', 8],
  ] as const) {
    writeFileSync(join(folder, name), '')
    utimesSync(join(folder, name), new Date(now), new Date(now - days * 86_400_000))
  }
  await cleanupStaleCommandOutputCaptures(folder, now)
  expect(readdirSync(folder).sort()).toEqual(['folder.txt', 'new.txt', 'old.log'])
})

const numbers = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, i) => from + i).join('\n')
const wide = 'é'.repeat(15_000)

test.each([
  ['nothing', '', '', ''],
  ['what fits', 'a\nb\n', 'a\nb\n', 'a\nb\n'],
  [
    'many lines',
    numbers(1, 2500),
    `${numbers(1, 2000)}\n\n[Output truncated. Showing first 2000 of 2500 lines.]`,
    `[Output truncated. Showing last 2000 of 2500 lines.]\n\n${numbers(501, 2500)}`,
  ],
  [
    'many lines with an end',
    `${numbers(1, 2000)}\n`,
    `${numbers(1, 2000)}\n\n[Output truncated. Showing first 2000 of 2001 lines.]`,
    `[Output truncated. Showing last 2000 of 2001 lines.]\n\n${numbers(2, 2000)}\n`,
  ],
  [
    'long lines',
    `${wide}1\n${wide}2\n${wide}3`,
    `${wide}1\n\n[Output truncated. Showing first 1 of 3 lines.]`,
    `[Output truncated. Showing last 1 of 3 lines.]\n\n${wide}3`,
  ],
  [
    'one endless line',
    wide + wide,
    `${wide}${wide}\n\n[Output truncated. Showing first 1 of 1 lines.]`,
    `[Output truncated. Showing last 1 of 1 lines.]\n\n${wide}${wide}`,
  ],
  [
    'lines that just fit',
    `${'x'.repeat(25_599)}\n${'y'.repeat(25_599)}\nz`,
    `${'x'.repeat(25_599)}\n${'y'.repeat(25_599)}\n\n[Output truncated. Showing first 2 of 3 lines.]`,
    `[Output truncated. Showing last 2 of 3 lines.]\n\n${'y'.repeat(25_599)}\nz`,
  ],
])('%s: cut at whole lines', (_, text, head, tail) => {
  expect(headTruncate(text)).toBe(head)
  expect(tailTruncate(text)).toBe(tail)
})

test.each([
  ['export MY_API_KEY=abc123 && run', 'export MY_API_KEY=[REDACTED] && run'],
  [`DB_PASSWORD_FILE="a b" x`, 'DB_PASSWORD_FILE=[REDACTED] x'],
  ['?token=abc&page=2', '?token=[REDACTED]&page=2'],
  ['Authorization: Bearer abc.def', 'Authorization: [REDACTED] [REDACTED]'],
  ['tokens=5', 'tokens=5'],
  [`tool --api-key 'a b' --token=x`, 'tool --api-key [REDACTED] --token=[REDACTED]'],
  ['use sk-abcdefghijkl', 'use [REDACTED_KEY]'],
])('the log tells %s as %s', (text, clean) => expect(redactOperationText(text)).toBe(clean))

test('credentials given to a web request reach neither the log nor a report', () => {
  const command = `curl -u anna:geheim -H "Authorization: token abcdef" https://example.com`
  const line = buildOperationStartLog({
    operationId: '1',
    kind: 'user_exec',
    cwd: '/',
    timeoutMs: 1,
    code: command,
  })
  for (const text of [sanitizeText(line), sanitizeText(command)]) {
    expect(text).not.toMatch(/geheim|abcdef/)
    expect(text).toContain('https://example.com')
  }
})

test('only a failure tells what was printed, and a long text its beginning and end', () => {
  const result = { operationId: '1', success: true, exitCode: 0, durationMs: 5, stdout: 'ü', stderr: '' }
  expect(buildOperationFinishLog(result)).toBe(
    'agent_operation finish {"operationId":"1","success":true,"exitCode":0,"durationMs":5,"stdoutBytes":2,"stderrBytes":0}',
  )
  expect(buildOperationFinishLog({ ...result, success: false })).toContain('"stdoutPreview":"ü"')
  const text = 'a'.repeat(175) + 'b'.repeat(100) + 'c'.repeat(325)
  expect(operationTextPreview(text, 500)).toBe(`${'a'.repeat(175)}\n...[truncated 100 chars]...\n${'c'.repeat(325)}`)
})

// Where the work is not bounded, these take longer than a test may.
test.each(['_token', 'a-', '--token  ', ' ', 'Bearer ', 'token -u '])(
  'a flood of "%s" does not keep the log busy',
  piece => {
    const text = piece.repeat(50_000)
    expect(redactOperationText(text).length).toBeGreaterThan(0)
    expect(sanitizeText(text).length).toBeGreaterThan(0)
  },
)
