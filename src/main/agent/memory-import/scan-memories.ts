// Finds what other agents on this machine have noted about the user. It only reads.
import { lstat, readdir, readFile } from 'node:fs/promises'
import { basename, join, relative, sep } from 'node:path'
import type { LocalMemoryCandidate, LocalMemoryScan } from '../../../shared/channels/memory-import-channels'
import { MEMORY_ENTRY_MAX_CHARS } from '../../../shared/settings/session-settings'
import { parseMemoryImport } from './parse-memories'

const MAX_FILE_BYTES = 2 * 1024 * 1024
const MAX_CANDIDATES = 200

export async function scanLocalMemoryCandidates(home: string): Promise<LocalMemoryScan> {
  const candidates: LocalMemoryCandidate[] = []
  const known = new Set<string>()
  let skippedFiles = 0
  // One file after another, as the order decides which file a repeated fact is credited to.
  for (const { source, filePath } of await findSourceFiles(home)) {
    const text = await readFile(filePath, 'utf8').catch(() => undefined)
    const parsed = text === undefined ? undefined : parseMemoryImport(basename(filePath), text)
    // Counts files that could not be read as well as those without a single entry.
    if (!parsed?.ok) {
      skippedFiles++
      continue
    }
    for (const content of parsed.entries) {
      // Facts are compared letter by letter, so another spelling is another candidate. What is
      // dropped here doesn't make the file a skipped one.
      if (content.length > MEMORY_ENTRY_MAX_CHARS || known.has(content)) continue
      known.add(content)
      // The running number keeps ids apart within one scan. The same fact may get another id in
      // the next scan, once earlier facts have come or gone.
      const id = `${source}:${filePath}:${candidates.length}`
      candidates.push({ id, source, displayPath: showPath(home, filePath), content })
      // Files after this point are neither read nor counted as skipped.
      if (candidates.length === MAX_CANDIDATES) return { candidates, skippedFiles }
    }
  }
  return { candidates, skippedFiles }
}

interface SourceFile {
  source: LocalMemoryCandidate['source']
  filePath: string
}

async function findSourceFiles(home: string): Promise<SourceFile[]> {
  const files: SourceFile[] = [
    { source: 'codex', filePath: join(home, '.codex', 'memories', 'memory_summary.md') },
    { source: 'claude', filePath: join(home, '.claude', 'CLAUDE.md') },
    ...(await findMarkdownFiles(join(home, '.claude', 'rules'))).map(
      filePath => ({ source: 'claude', filePath }) as const,
    ),
  ]
  // Missing, linked and oversized files leave the list here, so they never count as skipped.
  // `Promise.all` keeps the order, which lets the index below match each answer to its file.
  const readable = await Promise.all(files.map(({ filePath }) => isReadableMemoryFile(filePath)))
  return files.filter((_, index) => readable[index])
}

/** Links are not followed, neither to files nor to folders. */
async function findMarkdownFiles(folder: string): Promise<string[]> {
  // A folder that is missing or can't be read counts as empty.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  // Sorted by name to give the scan a steady order. Folders are searched at the same time, yet
  // their results stay in place: all of `a/` comes before `b.md`.
  const sorted = entries.sort((one, other) => one.name.localeCompare(other.name))
  const found = await Promise.all(
    sorted.map(async entry => {
      const path = join(folder, entry.name)
      if (entry.isDirectory()) return findMarkdownFiles(path)
      return entry.isFile() && /\.md$/i.test(entry.name) ? [path] : []
    }),
  )
  return found.flat()
}

async function isReadableMemoryFile(path: string): Promise<boolean> {
  // `lstat` looks at the link itself, so a linked CLAUDE.md is refused too.
  const file = await lstat(path).catch(() => undefined)
  return file?.isFile() ? file.size <= MAX_FILE_BYTES : false
}

function showPath(home: string, path: string): string {
  // With the home /home/a, /home/a/.claude/CLAUDE.md is shown as ~/.claude/CLAUDE.md. The home
  // itself gives an empty string and a place outside begins with "..": both are shown in full.
  const below = relative(home, path)
  return below && !below.startsWith('..') ? `~${sep}${below}` : path
}
