import { expect, test } from 'vitest'
import { type CreateService, startServices } from './services'

test('a handler waits for its service, fails with it, does nothing for a page that has gone, and troubles no other', async () => {
  const handlers = new Map<string, (...args: unknown[]) => unknown>()
  const shell = { handle: (name: string, run: any) => handlers.set(name, run) }
  const stopped: string[] = []
  let open = () => {}
  const services: CreateService[] = [
    () => ({
      name: 'slow',
      answers: { getVersion: () => 'answer' },
      start: () => new Promise(resolve => (open = resolve)),
      stop: () => Promise.reject(new Error('stuck')),
    }),
    () => ({
      name: 'broken',
      answers: { getLocale: () => 'answer' },
      start: () => Promise.reject(new Error('no database')),
      stop: () => void stopped.push('broken'),
    }),
    () => ({ name: 'plain', answers: { getArch: () => 'answer' } }),
  ]
  const stop = startServices(services, { shell } as any)
  const answers: string[] = []
  const [window, left] = [{ pageGone: new AbortController().signal }, new AbortController()]
  const slow = Promise.resolve(handlers.get('getVersion')?.(window)).then(() => answers.push('slow'))
  const askedBefore = expect(handlers.get('getVersion')?.({ pageGone: left.signal })).rejects.toThrow('aborted')
  left.abort()
  expect(handlers.get('getArch')?.()).toBe('answer')
  await expect(handlers.get('getLocale')?.(window)).rejects.toThrow('no database')
  expect(answers).toEqual([])
  open()
  await slow
  expect(answers).toEqual(['slow'])
  await askedBefore
  await stop()
  expect(stopped).toEqual(['broken'])
})
