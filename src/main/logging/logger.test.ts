import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { LogFile } from './log-file'

let path: string

beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-log-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  path = join(folder, 'logs', 'main.log')
  for (const level of ['debug', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
  vi.resetModules()
})

const lines = () => readFileSync(path, 'utf8').trimEnd().split('\n')
const TIME = String.raw`\[\d{4}-\d\d-\d\d \d\d:\d\d:\d\d\.\d{3}\]`

test('every line reaches one file with its time, level and name, also those from before it was open', async () => {
  const { getLogger, log, openLog, writePageLine } = await import('./logger')
  getLogger('store-node').warn('early')
  openLog(path)
  log.info('use backup:', { path: 'x' })
  writePageLine('{"level":"warn","message":"from the page"}')
  writePageLine('{"level":"error","message":"a failure"}')
  expect(() => writePageLine('no JSON')).toThrow()
  const expected = [
    String.raw`\[warn\] \[store-node\] early`,
    String.raw`\[info\] use backup: \{ path: 'x' \}`,
    String.raw`\[info\] APP_LOG: from the page`,
    String.raw`\[error\] APP_LOG: a failure`,
  ]
  expect(lines()).toEqual(expected.map(line => expect.stringMatching(new RegExp(`^${TIME} ${line}$`))))
  expect(console.warn).toHaveBeenCalledWith(expect.stringMatching(/^\d\d:\d\d:\d\d\.\d{3} › \[store-node\] › early$/))
  expect(statSync(path).mode & 0o777).toBe(0o600)
})

test('secrets, the fields of errors and endless texts stay out of it', async () => {
  const { exportLogs, log, openLog } = await import('./logger')
  openLog(path)
  const cause = new Error('refused sk-12345678')
  log.error('Failed:', Object.assign(new Error('outer', { cause }), { requestBody: 'what people wrote' }))
  log.info({ headers: { 'x-api-key': 'abc', accept: 'json' } })
  log.info('x'.repeat(1_000_000))
  const text = exportLogs()
  expect(text).toContain('Error: refused [redacted]')
  expect(text).toContain("'x-api-key': '[redacted]', accept: 'json'")
  expect(text).not.toContain('what people wrote')
  expect(text.length).toBeLessThan(110_000)
})

test('it can be exported and emptied', async () => {
  const { clearLogs, exportLogs, log, openLog } = await import('./logger')
  expect(exportLogs()).toBe('')
  openLog(path)
  log.info('one')
  expect(exportLogs()).toContain('one')
  clearLogs()
  expect(exportLogs()).toBe('')
})

test('a console that has gone ends nothing', async () => {
  const { openLog } = await import('./logger')
  openLog(path)
  expect(() => process.stdout.emit('error', new Error('write EPIPE'))).not.toThrow()
})

test('in the QA run mode each line names the task', async () => {
  vi.stubEnv('PARLANE_QA', '1')
  vi.stubEnv('PARLANE_QA_TASK_ID', 'task-1')
  onTestFinished(() => void vi.unstubAllEnvs())
  const { getLogger, log, openLog } = await import('./logger')
  openLog(path)
  log.info('one')
  getLogger('window').info('two')
  for (const line of lines()) expect(line).toMatch(/^\[QA:task-1\] \[/)
})

test('it comes back after somebody has removed its folder', async () => {
  const { clearLogs, exportLogs, log, openLog } = await import('./logger')
  const folder = join(path, '..')
  openLog(path)
  rmSync(folder, { recursive: true })
  log.info('one')
  expect(lines()).toHaveLength(1)
  rmSync(folder, { recursive: true })
  clearLogs()
  expect(exportLogs()).toBe('')
  log.info('two')
  expect(lines()).toHaveLength(1)
})

test('a full file moves aside, the one before it goes', () => {
  const file = new LogFile(path, 10)
  for (const line of ['the first file', 'the second file', 'the third file']) file.append(line)
  expect(readdirSync(join(path, '..')).sort()).toEqual(['main.log', 'main.old.log'])
  expect(file.read()).toBe('the third file\n')
})
