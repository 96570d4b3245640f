import { assertType, expect, test } from 'vitest'
import { z } from 'zod'
import { channels } from '../../shared/channels/channels'
import { frameChannels } from '../../shared/channels/frame-channels'
import { Databases } from '../database/databases'
import { services } from '../startup/service-list'
import { type Answers, checked, openChannels } from './door'

/** What the page can ask when these answer. */
function open(answers: Answers) {
  const opened = new Map<string, (window: unknown, ...args: unknown[]) => unknown>()
  openChannels({ handle: (name: string, run: any) => opened.set(name, run) } as any, answers)
  return opened
}

test('a wrong argument is refused by its place and never reaches the service', () => {
  const written: unknown[] = []
  const Name = z.object({ parts: z.array(z.string()) }).transform(({ parts }) => parts.join('/'))
  const answers = { setStoreBlob: checked(Name, z.string(), (_, ...call) => void written.push(call)) }
  const write = (...args: unknown[]) => open(answers as object).get('setStoreBlob')?.({}, ...args)
  expect(() => write({ parts: ['a', 5] }, 'text')).toThrow('setStoreBlob refuses argument 1: parts.1: Invalid input')
  expect(() => write({ parts: ['a'] })).toThrow('setStoreBlob refuses argument 2: Invalid input')
  expect(written).toEqual([])
  write({ parts: ['a', 'b'] }, 'text', 'something else')
  expect(written).toEqual([['a/b', 'text']])
})

const answers: Answers = Object.assign(
  {},
  ...services.map(create => create({ userData: '', databases: new Databases('') } as any).answers),
)

test('every channel has a service that answers it', () => {
  const ofTheWindow = ['window:close', 'window:flushed', 'window:working']
  const ofStorage = ['storage:copy', 'storage:made-anew', 'storage:mended']
  const byShell = [...Object.keys(frameChannels), ...ofTheWindow, ...ofStorage]
  const notYet = ['updater:check', 'install-update']
  expect([...Object.keys(answers), ...byShell, ...notYet].sort()).toEqual(Object.keys(channels).sort())
})

test('no service takes nonsense', () => {
  const opened = open(answers)
  const taken = Object.entries(answers).filter(([name, answer]) => {
    if (typeof answer === 'function') return false
    try {
      opened.get(name)?.({}, ...answer.schemas.map(() => Symbol('nonsense')))
      return true
    } catch (error) {
      return !(error as Error).message.startsWith(`${name} refuses argument 1`)
    }
  })
  expect(taken).toEqual([])
})

test('the compiler refuses a service that takes anything', () => {
  assertType<Answers>({
    // @ts-expect-error: what touches the store needs `checked`.
    delStoreValue: (_: unknown, key: string) => void key,
    // @ts-expect-error: the contract promises a text, the schema asks for a number.
    getStoreBlob: checked(z.number(), () => null),
    setFullscreen: (_, on) => void on,
  })
})
