/*
 * Checks how logged values become text, what the start-up list holds, and that a failing sink
 * harms nobody. The tests share the state of the logger module, so their order counts: the list is
 * read before `endStartupLog` closes it for good, and the failing sink is set in the last test
 * because nothing puts the collecting one back.
 */
import { getDefaultStore } from 'jotai'
import { afterEach, expect, test, vi } from 'vitest'
import { endStartupLog, getLogger, initLogAtom, setLogSink } from './logger'

const lines: string[] = []
setLogSink(async (level, message) => void lines.push(`${level}: ${message}`))
afterEach(() => void lines.splice(0))

const circular: Record<string, unknown> = {}
circular.self = circular

// The circular record makes `JSON.stringify` throw. The last one has a `toJSON` that yields
// undefined, so there is no text, and no prototype, so `String` throws too; only
// `Object.prototype.toString` still has an answer.
test.each([
  [['a', 1, undefined, null, { b: [true] }], 'a 1 undefined null {"b":[true]}'],
  [[circular], '[object Object]'],
  [[Object.create(null, { toJSON: { value: () => undefined } })], '[object Object]'],
])('%j is written as text', (values, text) => {
  getLogger('x').warn(...values)
  expect(lines).toEqual([`warn: ${text}`])
})

test('an error is written with its name, message and stack', () => {
  const error = new TypeError('no "way"')
  getLogger('x').error('Failed:', error)
  expect(JSON.parse(lines[0]!.replace('error: Failed: ', ''))).toEqual({
    name: 'TypeError',
    message: 'no "way"',
    stack: error.stack,
  })
})

test('the start-up list holds the lines of the start and no other', () => {
  const log = getLogger('index')
  const shown = () => getDefaultStore().get(initLogAtom)
  vi.spyOn(console, 'debug').mockImplementation(() => {})
  log.info('migrate done')
  log.debug('for the console')
  // Only the last line is looked at, since the tests before have logged into the same list.
  expect(shown().at(-1)).toMatch(/^\[\d\d:\d\d:\d\d\.\d{3}\]\[index\] migrate done$/)

  endStartupLog()
  log.info('later')
  expect(shown()).toEqual([])
  expect(lines).toEqual(['info: migrate done', 'info: later'])
})

test('a sink that fails does not reach the caller', async () => {
  const console_ = vi.spyOn(console, 'error').mockImplementation(() => {})
  setLogSink(async () => {
    throw new Error('gone')
  })
  getLogger('x').info('a')
  await vi.waitFor(
    () => expect(console_).toHaveBeenCalledWith('Failed to send log to main process', expect.any(Error)),
    20_000,
  )
})
