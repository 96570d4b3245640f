/*
 * Runs loadWorkspaceInstructions on real folders and checks what it takes from them and what it
 * passes over. Each test builds its folders within a fresh temporary one, which is removed
 * afterwards. The cases cover which file name wins, the characters that all files share, links
 * that lead elsewhere and the number of folders.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { loadWorkspaceInstructions } from './workspace-instructions'

let parent: string
beforeEach(() => {
  parent = mkdtempSync(join(tmpdir(), 'parlane-workspaces-'))
})
afterEach(() => rmSync(parent, { recursive: true, force: true }))

/** The path of a new folder with these files. */
function makeFolder(name: string, files: Record<string, string> = {}): string {
  const folder = join(parent, name)
  mkdirSync(folder)
  for (const [file, text] of Object.entries(files)) writeFileSync(join(folder, file), text)
  return folder
}

test('the first name counts, even when its file says nothing', async () => {
  const both = makeFolder('both', { 'AGENTS.md': 'Use tabs. 字', 'agents.md': 'never read' })
  const small = makeFolder('small', { 'agents.md': 'Use blanks.' })
  const empty = makeFolder('empty', { 'AGENTS.md': ' \n', 'agents.md': 'never read' })
  const none = makeFolder('none')
  // `both` is given twice but counts once, so nothing is skipped. Blanks and the last slash around
  // `small` vanish. The blank AGENTS.md of `empty` still ends the search there, so its second file
  // stays unread.
  expect(await loadWorkspaceInstructions([both, ` ${small}/ `, empty, none, both])).toEqual({
    directories: [both, small, empty, none],
    files: [
      { filePath: join(both, 'AGENTS.md'), content: 'Use tabs. 字', truncated: false },
      { filePath: join(small, 'agents.md'), content: 'Use blanks.', truncated: false },
    ],
    skippedDirectoryCount: 0,
    budgetExhausted: false,
  })
})

test('all files share 80,000 characters, and none is cut inside one', async () => {
  const folders = [
    makeFolder('first', { 'AGENTS.md': '中'.repeat(59_999) }),
    makeFolder('second', { 'AGENTS.md': '😀'.repeat(30_000) }),
    makeFolder('third', { 'AGENTS.md': 'Too late' }),
  ]
  const { directories, files, budgetExhausted } = await loadWorkspaceInstructions(folders)
  expect(directories).toEqual(folders)
  // The first file leaves 80,000 − 59,999 = 20,001. An emoji has a length of 2, so 10,000 of them
  // fit and one place stays free. After a cut nothing is left for the third folder, though it is
  // still listed.
  expect(files.map(({ content, truncated }) => [content.length, truncated])).toEqual([
    [59_999, false],
    [20_000, true],
  ])
  expect(files[1]?.content.endsWith('😀')).toBe(true)
  expect(budgetExhausted).toBe(true)
})

test('no link leads out of a folder, and no folder of the system is looked at', async () => {
  const outside = makeFolder('outside', { secret: 'top secret' })
  const linked = makeFolder('linked')
  symlinkSync(join(outside, 'secret'), join(linked, 'AGENTS.md'))
  // A folder with the second name, so that neither name leads to a regular file.
  mkdirSync(join(linked, 'agents.md'))
  // A home, folders of the system, a path that isn't absolute, one that doesn't exist and one that
  // is a file. Each counts as skipped, while `linked` is accepted and merely has no instructions.
  const refused = [homedir(), '/', '/usr/share', 'relative', join(parent, 'missing'), join(outside, 'secret')]
  expect(await loadWorkspaceInstructions([linked, ...refused])).toEqual({
    directories: [linked],
    files: [],
    skippedDirectoryCount: refused.length,
    budgetExhausted: false,
  })
})

test('20 folders are looked at', async () => {
  const folders = Array.from({ length: 25 }, (_, index) => makeFolder(`${index}`))
  const { directories, skippedDirectoryCount } = await loadWorkspaceInstructions(folders)
  // Folders beyond the limit count as skipped: 25 − 20 = 5.
  expect([directories.length, skippedDirectoryCount]).toEqual([20, 5])
})
