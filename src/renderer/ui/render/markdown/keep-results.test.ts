/*
 * Checks which results are kept, with a queue that gives each call of the maker another answer.
 */
import { expect, test } from 'vitest'
import { keepResults, Passing } from './keep-results'

test('what a busy machine did not finish is tried again, all else is made once', async () => {
  const answers = [new Passing('Too long'), 'Drawn', 'Drawn again']
  const drawings = keepResults<string, string>(
    source => source,
    async () => answers.shift(),
  )
  expect(await drawings.make('a')).toBe('Too long')
  expect(drawings.getKnown('a')).toBeUndefined()
  // Were nothing kept, the second would be 'Drawn again'.
  expect([await drawings.make('a'), await drawings.make('a')]).toEqual(['Drawn', 'Drawn'])
})
