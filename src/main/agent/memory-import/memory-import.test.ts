/*
 * Checks the parser with short texts written inline, and the scan with real files in a temporary
 * home folder. A row of the table gives a file name, a text and what is expected: a list for
 * entries, a string for an error. The scan tests share `home`, which is made before each test and
 * removed after it, so they never read the notes of whoever runs them.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { parseMemoryImport } from './parse-memories'
import { scanLocalMemoryCandidates } from './scan-memories'

test.each([
  ['a.md', '# Title\n\nOne\ntwo\n\n- item\n  goes on\n2) second\n> said', ['One two', 'item goes on', 'second said']],
  ['a.md', '---\nname: x\n---\nFact\r\n```\ncode\n```\n<!-- hint -->\n', ['Fact']],
  ['a.md', '---\n---\nFact', ['Fact']],
  ['Memory_Summary.md', "v1\n- Likes tea\n\n##  what's in memory \n- a/b.md", ['Likes tea']],
  ['a.md', "v1\n\n## What's in Memory\nFact", ['v1', 'Fact']],
  ['a.json', '["A", " A ", ""]', ['A']],
  ['a.json', '{"items": 5, "memories": [{"content": "A"}, {"text": "B"}, {"memory": "C"}, 5]}', ['A', 'B', 'C']],
  ['a.json', '{"content": "A"}', ['A']],
  ['a.json', '{"data": [{"title": "x", "create_time": 1}]}', 'chat-history-not-supported'],
  ['a.json', '[{"mapping": {}}]', 'chat-history-not-supported'],
  ['a.json', '{', 'invalid-json'],
  ['a.json', '5', 'no-supported-entries'],
  ['a.txt', '\n# Only a title', 'no-supported-entries'],
])('%s with %j holds %j', (name, text, expected) => {
  const parsed = parseMemoryImport(name, text)
  expect(parsed.ok ? parsed.entries : parsed.error).toEqual(expected)
})

// The odd count matters for the fences: 400,001 of them make 200,000 pairs and leave one open,
// which has to be cut up to the end of the text.
test('notes with a million beginnings and no end hold up nobody', () => {
  for (const beginning of ['<!--', '\n```'])
    expect(parseMemoryImport('a.md', `Fact\n${beginning.repeat(400_001)}`)).toEqual({ ok: true, entries: ['Fact'] })
})

let home: string
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'parlane-memories-'))
})
afterEach(() => rmSync(home, { recursive: true }))

function write(path: string, text: string) {
  mkdirSync(dirname(join(home, path)), { recursive: true })
  writeFileSync(join(home, path), text)
}

test('each fact is offered once, with the first file that holds it', async () => {
  // The second item is over the length limit, so it is dropped while its neighbour stays.
  write('.claude/CLAUDE.md', `- Likes tea\n- ${'x'.repeat(1001)}`)
  write('.claude/rules/b.md', 'Lives in Oslo')
  write('.claude/rules/a/deep.MD', 'Likes tea\n\nUses tabs')
  write('.claude/rules/empty.md', '# Nothing')
  write('outside.md', 'Secret')
  symlinkSync(join(home, 'outside.md'), join(home, '.claude/rules/c.md'))
  write('.codex/memories/memory_summary.md', 'x'.repeat(2 * 1024 * 1024 + 1))
  const { candidates, skippedFiles } = await scanLocalMemoryCandidates(home)
  expect(candidates.map(({ displayPath, content }) => `${displayPath}: ${content}`)).toEqual([
    '~/.claude/CLAUDE.md: Likes tea',
    '~/.claude/rules/a/deep.MD: Uses tabs',
    '~/.claude/rules/b.md: Lives in Oslo',
  ])
  // Only empty.md counts, as it was read and held no entry. The link and the summary, one byte too
  // large, are sorted out before anything is read.
  expect(skippedFiles).toBe(1)
})

test('nobody has to choose among more than 200', async () => {
  write('.claude/CLAUDE.md', Array.from({ length: 300 }, (_, index) => `- ${index}`).join('\n'))
  expect((await scanLocalMemoryCandidates(home)).candidates).toHaveLength(200)
  // A home that doesn't exist gives an empty scan, not a failure.
  expect(await scanLocalMemoryCandidates(join(home, 'nowhere'))).toEqual({ candidates: [], skippedFiles: 0 })
})
