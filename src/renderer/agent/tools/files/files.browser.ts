/*
 * Tests the file tools from the call of a tool down to the platform, whose methods are replaced by
 * spies. A helper builds a new provider and new tools for each call and turns a pause into a plain
 * result, so that a question to the user can be compared like a reply. The spies are shared by all
 * tests and set back before each one; which of them was called shows which way a change took. The
 * later tests check the texts and line counts that models and people read.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { FileMutationApprovalStats } from '../../../../shared/session/message'
import { getToolCallPause } from '../../../core/pauses/pause-reasons'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { storage } from '../../../platform/storage'
import { LocalSandboxProvider } from '../../sandbox/sandbox-provider'
import type { ToolCallContext } from '../tool-group'
import { describeFileChange, getFileMutationDisplayStats } from './change-stats'
import { formatSearchFilesOutput, formatWriteFileOutput } from './file-output'
import { buildFilesystemTools, type FilesystemToolsOptions } from './filesystem-tools'

/**
 * The keys are the names that the table of paths below uses, so a case can name the channel it
 * expects.
 */
const on = {
  room: vi.spyOn(platform, 'sandboxWrite'),
  host: vi.spyOn(platform, 'fsWrite'),
  'a script': vi.spyOn(platform, 'sandboxExecCode'),
}

beforeEach(() => {
  setRendererApplication({
    settings: { getSettings: () => ({}) },
    sessionQueryBridge: { getSession: async () => ({ messages: [] }) },
  } as any)
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (X11; Linux)')
  // Without the reset, calls of an earlier case would still be counted, and a path would seem to
  // have gone several ways.
  on.room.mockReset().mockResolvedValue({ success: true })
  on.host.mockReset().mockResolvedValue({ success: true })
  on['a script'].mockReset().mockResolvedValue({ stdout: '', stderr: '', exitCode: 0 })
  // By default a path leads to itself; the test about links overrides this.
  vi.spyOn(platform, 'fsFindTarget').mockResolvedValue({ success: true, elsewhere: null })
  vi.spyOn(platform, 'fsRead').mockResolvedValue({ success: true } as never)
  vi.spyOn(platform, 'sandboxResolveWorkingDir').mockResolvedValue({ workingDirectory: '/rooms/chat' })
  // Only /project is accepted here, though the helper below also offers /root/project. That
  // difference makes the case of the refused folder.
  vi.spyOn(platform, 'sandboxInitTemp').mockResolvedValue({
    success: true,
    workingDirectory: '/rooms/chat',
    acceptedWorkingDirectories: ['/project'],
  })
})

/**
 * The options come last in the spread, so a test can take the provider away or grant full access.
 * The context can carry an approval.
 */
async function run(name: string, input: object, context: Partial<ToolCallContext> = {}, options = {}) {
  const provider = new LocalSandboxProvider()
  provider.setExtraWritableDirs(['/project', '/root/project'])
  const { tools } = buildFilesystemTools({
    sessionId: 'chat',
    provider,
    ensureSandbox: () => provider.init('chat'),
    userWorkingDirectories: ['/project', '/root/project'],
    hasFullAccess: false,
    ...options,
  } satisfies FilesystemToolsOptions)
  const execute = tools[name]?.execute as (input: object, context: object) => Promise<object>
  // A question to the user leaves the tool as a thrown pause. Its reason is returned for
  // comparison, while any other error still fails the test.
  return execute(input, { toolCallId: 'call', ...context }).catch(error => {
    const pause = getToolCallPause(error)
    if (!pause) throw error
    return pause.pauseReason
  })
}

/**
 * The content has two lines, which is why the expected question counts two added lines.
 */
const write = (file_path: string, context = {}, options = {}) =>
  run('write_file', { file_path, content: 'a\nb' }, context, options)

// The paths with ".." begin like a writable folder but lead out of it, so a mere comparison of
// beginnings would let them through without a question.
test.each([
  ['notes.md', 'room'],
  ['/rooms/chat/notes.md', 'room'],
  ['/project/notes.md', 'room'],
  ['/tmp/notes.md', 'a script'],
  ['/rooms/other/notes.md', 'a question'],
  ['/root/project/notes.md', 'a question'], // chosen by the user, refused by the main process
  ['/project/../home/ann/notes.md', 'a question'],
  ['/tmp/../home/ann/notes.md', 'a question'],
  ['/home/ann/notes.md', 'a question'],
] as const)('%s is written by way of %s', async (path, way) => {
  const result = await write(path)
  const asked = {
    type: 'file_mutation_approval',
    title: `Write file: ${path}`,
    preview: '',
    stats: { mode: 'write', addedLines: 2, removedLines: 0 },
  }
  // A model may have meant a chosen folder with a relative path, so it learns where the file is.
  const file_path = path === 'notes.md' ? '/rooms/chat/notes.md' : path
  expect(result).toEqual(way === 'a question' ? asked : { success: true, file_path })
  // Checks the channels as well as the reply: exactly one may be used, and none at all while the
  // question is open.
  const used = Object.entries(on).filter(([, channel]) => channel.mock.calls.length > 0)
  expect(used.map(([name]) => name)).toEqual(way === 'a question' ? [] : [way])
})

// Each call has its own provider, so the waiting has to work across providers and not just within
// one.
test('scripts that change one file wait for each other', async () => {
  let running = 0
  on['a script'].mockImplementation(async () => {
    running++
    await new Promise(resolve => setTimeout(resolve))
    // The count is read before it is lowered. If three scripts overlapped, the first to end would
    // see 3 and exit with 1, and its edit would not equal the expected success.
    return { stdout: '', stderr: '', exitCode: running-- === 1 ? 0 : 1 }
  })
  const edit = (old_text: string) => run('edit_file', { file_path: '/tmp/notes.md', old_text, new_text: 'b' })
  const done = { success: true, file_path: '/tmp/notes.md', edits: 1 }
  expect(await Promise.all([edit('a'), edit('c'), edit('d')])).toEqual([done, done, done])
})

// The title shows both the path that was given and the place behind the link. When the target
// can't be determined, the error comes back at once in place of a question.
test('people who are asked read where a link leads, and nobody asks for what can not be', async () => {
  const find = vi.spyOn(platform, 'fsFindTarget').mockResolvedValue({ success: true, elsewhere: '/home/ann/.bashrc' })
  expect(await write('/repository/notes')).toMatchObject({ title: 'Write file: /repository/notes → /home/ann/.bashrc' })
  find.mockResolvedValue({ success: false, error: 'Access denied' })
  expect(await write('/home/ann/data')).toEqual({ error: 'Access denied' })
})

test('a file of the user is changed once they agree, or with full access', async () => {
  // The approval names one title. A call for another file does not match it and is asked about
  // again, although approved is true.
  const approved = { approved: true, approvalPreview: 'Write file: /home/ann/a' }
  expect(await write('/home/ann/.bashrc', approved)).toMatchObject({ title: 'Write file: /home/ann/.bashrc' })
  expect(await write('/home/ann/a', approved)).toEqual({ success: true, file_path: '/home/ann/a' })
  expect(await write('/home/ann/b', {}, { hasFullAccess: true })).toMatchObject({ success: true })
  // The first path is missing from the calls: its question stopped the write before it reached the
  // host.
  expect(on.host.mock.calls.map(([request]) => request.filePath)).toEqual(['/home/ann/a', '/home/ann/b'])
})

test('without a room relative paths lead nowhere', async () => {
  // These undefined values override the provider and the setup that the helper passes. Writing and
  // listing take different branches but must give the same error.
  const none = { provider: undefined, ensureSandbox: undefined }
  const error = { error: 'Relative paths require an active session sandbox' }
  expect(await write('notes.md', {}, none)).toEqual(error)
  expect(await run('list_files', { path: '.' }, {}, none)).toEqual(error)
})

test('the soul is edited like a file, in the form of one edit or several, and stays as it is when one fails', async () => {
  const stored = new Map<string, unknown>([['agent-soul', { content: 'Be brief. Be kind.', updatedAt: 1 }]])
  vi.spyOn(storage, 'getItem').mockImplementation(async key => stored.get(key) as never)
  vi.spyOn(storage, 'setItemNow').mockImplementation(async (key, value) => void stored.set(key, value))
  // The leading space and the capitals are deliberate: the virtual path has to be recognised in
  // spite of them.
  const edit = (input: object) => run('edit_file', { file_path: ' PARLANE://soul.md', ...input })

  // An empty edits array counts as absent, so the single form is used.
  expect(await edit({ old_text: 'brief', new_text: 'short', edits: [] })).toMatchObject({ success: true, edits: 1 })
  // Edits apply in order. After the first the text is "Be short. Be funny.", where "Be" stands
  // twice, so the second fails and the first must not be stored either.
  const twice = [
    { old_text: 'kind', new_text: 'funny' },
    { old_text: 'Be', new_text: 'Never be' },
  ]
  expect(await edit({ edits: twice })).toEqual({ error: 'Edit 2: search text is not unique' })
  expect(await edit({ old_text: 'short' })).toEqual({ error: 'Provide edits[] or both old_text and new_text.' })
  expect(stored.get('agent-soul')).toMatchObject({ content: 'Be short. Be kind.' })

  // One character more than sessions read, which is the smallest length that has to bring the
  // notice.
  const long = await run('write_file', { file_path: 'parlane://SOUL.md', content: 'x'.repeat(16_001) })
  expect(formatWriteFileOutput(long)).toContain('sessions read only its first 16000 characters')
})

test('a model reads that a search may have left something out', () => {
  // Each number gives the matches of one file, and the file is named after its position: find(1,
  // 50) makes one line for 0.ts and fifty for 1.ts. The closing notice is no match.
  const find = (...counts: number[]) => {
    const content = counts.flatMap((count, file) =>
      Array.from({ length: count }, (_, line) => `${file}.ts:${line}:a:1:b`),
    )
    return formatSearchFilesOutput({ content: [...content, '... [search stopped after time limit]'].join('\n') })
  }
  // 49 + 49 + 1 is 99 matches with no file at 50, so both limits are just missed and nothing is
  // added. One more match makes 100, and a file with 50 is reported by name.
  expect(find(49, 49, 1)).toMatch(/\n1.ts:48:a:1:b\n2.ts:0:a:1:b\n\.\.\. \[search stopped after time limit\]$/)
  expect(find(49, 49, 2)).toMatch(/\n\n\[Stopped at 100 matches\. There may be more\.\]$/)
  expect(find(1, 50)).toMatch(/\n\n\[Stopped at 50 matches in 1\.ts\. There may be more\.\]$/)
})

test('people read what they are asked to allow, also of a change that would take minutes to compare', () => {
  expect(describeFileChange({ file_path: '/a', content: 'one\ntwo' })).toBe('one\ntwo')
  const edits = [
    { old_text: 'a\nb\nc', new_text: 'a\nB\nc' },
    { old_text: 'x', new_text: '' },
  ]
  // Unchanged lines keep two spaces in front, and an empty line parts the two edits. The empty new
  // text adds no "+" line.
  expect(describeFileChange({ edits })).toBe('  a\n- b\n+ B\n  c\n\n- x')
  // Input that does not fit the schema gives undefined and must not throw.
  expect(describeFileChange('damaged')).toBeUndefined()
  // The two texts share few runs of lines, so the comparison can run into its time limit. The
  // whole old text and the whole new text are then shown, 120,000 lines in all.
  const text = (step: number) => Array.from({ length: 60_000 }, (_, index) => ((index * step) % 1009) % 7).join('\n')
  const change = describeFileChange({ old_text: text(31), new_text: text(57) })
  expect(change?.split('\n').length).toBeGreaterThan(60_000)
})

const CUT = '... [truncated]'
/**
 * Builds a block in the stored form that the pattern for old approvals reads; blocks are joined by
 * an empty line.
 */
const block = (number: number, old: string, replacement: string) =>
  `# Edit ${number}\n--- old\n${old}\n+++ new\n${replacement}`

// In the case of two edits, the first removes "b" and adds an empty line and "c", and the second
// adds "x": three added, one removed. The empty line inside the first text must not end its block.
// The marker counts as a cut only when it is a line of its own, so "a" with the marker right
// behind it is one exact line.
test.each<[string, string, string, (FileMutationApprovalStats & { approximate?: true }) | undefined]>([
  ['an empty file', 'Write file: a', CUT, { mode: 'write', addedLines: 0, removedLines: 0, approximate: true }],
  ['a text that only looks cut', 'Write file: a', `a${CUT}`, { mode: 'write', addedLines: 1, removedLines: 0 }],
  [
    'edits',
    'Edit file: a',
    `${block(1, 'a\nb', 'a\n\nc')}\n\n${block(2, '', `x\n${CUT}`)}`,
    { mode: 'edit', edits: 2, addedLines: 3, removedLines: 1, approximate: true },
  ],
  ['what it can’t read', 'Edit file: a', 'something else', undefined],
  ['nothing', 'Write file: a', '', undefined],
])('an old approval of %s still tells how many lines change', (_, title, preview, stats) =>
  expect(getFileMutationDisplayStats({ title, preview })).toEqual(stats),
)
