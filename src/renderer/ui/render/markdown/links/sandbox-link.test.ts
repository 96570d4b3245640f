/*
 * Checks which links count as files of the sandbox, and which path, name and places come out of
 * them.
 */
import { expect, test } from 'vitest'
import { parseSandboxLinkHref } from './sandbox-link'

// The raw path stays encoded, while name and places are decoded. A phantom folder is cut off, and
// a place equal to the name stands only once.
test.each([
  ['sandbox:/mnt/data/report.pdf', ['/mnt/data/report.pdf', 'report.pdf', ['report.pdf']]],
  ['sandbox:///tmp/out/a%20b.txt?x=1#top', ['/tmp/out/a%20b.txt', 'a b.txt', ['/tmp/out/a b.txt', 'a b.txt']]],
  ['SANDBOX:notes.md', ['notes.md', 'notes.md', ['notes.md']]],
  [' /home/user/data/x.csv', ['/home/user/data/x.csv', 'x.csv', ['data/x.csv', 'x.csv']]],
  ['sandbox:50%/a.txt', ['50%/a.txt', 'a.txt', ['50%/a.txt', 'a.txt']]],
  ['sandbox:', undefined],
  ['sandbox:///', undefined],
  ['/etc/passwd', undefined],
  ['https://a.example/mnt/data/x', undefined],
  [undefined, undefined],
])('the link %j leads to %j', (href, expected) => {
  const target = parseSandboxLinkHref(href)
  expect(target && [target.rawPath, target.fileName, target.sandboxPathCandidates]).toEqual(expected)
})
