/*
 * Checks which pasted texts are read as a repository, with owner and name joined for the
 * comparison, and which yield none.
 */
import { expect, test } from 'vitest'
import { readRepositoryAddress } from './read-repository-address'

// In the third row the query comes after a further slash and is passed over. In the fourth it
// follows the name directly, where only '.git', a slash or the end may stand.
test.each([
  ['https://github.com/ann/tools', 'ann/tools'],
  [' http://www.GitHub.com/ann/my.tools.git ', 'ann/my.tools'],
  ['github.com/ann/tools/tree/main/skills?plain=1', 'ann/tools'],
  ['https://github.com/ann/tools?tab=readme', undefined],
  ['https://github.com/ann', undefined],
  ['ann/tools', undefined],
  ['https://example.org/github.com/ann/tools', undefined],
])('"%s" is the repository %s', (text, expected) => {
  const found = readRepositoryAddress(text)
  expect(found ? `${found.owner}/${found.repo}` : undefined).toBe(expected)
})
