/*
 * Drives read_file and code_execution through buildCodeExecutionTools and a real
 * LocalSandboxProvider, while spies answer for the platform beneath. Tests look at the text the
 * model would get, or at which calls reached the spies and how often. The spies are shared by the
 * whole module; beforeEach resets them and sets answers that succeed, so a test states only what
 * differs for it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { SandboxSeedAttachment } from '../../../../shared/sandbox-attachment-paths'
import type { Message } from '../../../../shared/session/message'
import { platform } from '../../../platform/desktop/platform'
import { LocalSandboxProvider } from '../../sandbox/sandbox-provider'
import type { ToolCallContext } from '../tool-group'
import { ChatTexts } from '../uploads/chat-texts'
import { buildCodeExecutionTools } from './code-execution-tools'

const init = vi.spyOn(platform, 'sandboxInitTemp')
const seed = vi.spyOn(platform, 'sandboxSeedBlobs')
const execute = vi.spyOn(platform, 'sandboxExecCode')
const kill = vi.spyOn(platform, 'sandboxKill')
const readInRoom = vi.spyOn(platform, 'sandboxRead')
const readOnHost = vi.spyOn(platform, 'fsRead')

beforeEach(() => {
  vi.spyOn(platform, 'sandboxResolveWorkingDir').mockResolvedValue({ workingDirectory: '/rooms/chat' })
  vi.spyOn(platform, 'sandboxStatus').mockResolvedValue({ homeDirectory: '/home/ann' } as never)
  // mockReset also drops the counts and any answer still queued by a test before, which is why the
  // default has to be set again each time.
  init.mockReset().mockResolvedValue({ success: true, workingDirectory: '/rooms/chat', acceptedWorkingDirectories: [] })
  // Reports success for every file it was asked to copy, so after one such answer nothing is left
  // to be copied.
  seed.mockReset().mockImplementation(async ({ items }) => ({
    success: true,
    results: items.map(({ targetFilename }) => ({ targetFilename, success: true, skipped: false })),
  }))
  // One character more than is kept: 25,000 at each end remain, and the message in the middle
  // speaks of 1 truncated character.
  execute.mockReset().mockResolvedValue({ stdout: 'x'.repeat(50_001), stderr: '', exitCode: 0 })
  kill.mockReset().mockResolvedValue({ killed: true })
  // The content is short enough to stay uncut, so the line numbers given here are the ones used
  // for the hint, although "a" is a single line.
  const page = { success: true as const, content: 'a', startLine: 1, endLine: 500, totalLines: 1200 }
  readInRoom.mockReset().mockResolvedValue(page)
  // Ends at the last line and so yields no hint, unlike the page from the room. The text thereby
  // tells which of the two was read.
  readOnHost.mockReset().mockResolvedValue({ ...page, startLine: 1001, endLine: 1200 })
})

/**
 * The resultStorageKey is what makes 'long' a key that read_file accepts in place of a path.
 */
const result = { type: 'tool-call', toolCallId: 'c', toolName: 't', state: 'result', resultStorageKey: 'long' } as const
const messages: Message[] = [{ id: '1', role: 'assistant', contentParts: [result] }]

function build(files: SandboxSeedAttachment[] = [], asksFirst = false) {
  const texts = new ChatTexts(messages, { read: async () => 'one\ntwo\nthree' })
  const provider = new LocalSandboxProvider()
  const { tools } = buildCodeExecutionTools({ sessionId: 'chat', provider, files, texts, asksFirst })
  // Runs a tool and its formatter in one go, as errors and hints take their final form only in
  // toModelOutput.
  return async (name: string, input: object, context: Partial<ToolCallContext> = {}): Promise<string> => {
    const tool = tools[name] as any
    return tool.toModelOutput({ output: await tool.execute(input, { toolCallId: 'call', ...context }) }).value
  }
}

test('tools that start together share one preparation, and a file that failed is copied with the next one', async () => {
  // Four files give four copies: the PDF goes in twice, as itself and as its text, the Markdown
  // file and the archive once, and the one without a storage key not at all.
  const run = build([
    { name: 'tides.pdf', storageKey: 'text', rawStorageKey: 'raw' },
    { name: 'notes.md', storageKey: 'text', rawStorageKey: 'raw-notes' },
    { name: 'archive.zip', storageKey: 'unread', rawStorageKey: 'raw-archive', parserType: 'sandbox-raw' },
    { name: 'kept nowhere', storageKey: '' },
  ])
  // Fails the first copying only. The room itself stands by then, so the next call has to copy
  // again but not create it again.
  seed.mockResolvedValueOnce({ success: false, results: [], error: 'Busy' })
  await Promise.all([run('read_file', { file_path: 'a' }), run('code_execution', { code: '' })])
  expect([init.mock.calls.length, seed.mock.calls.length]).toEqual([1, 1])
  await run('read_file', { file_path: 'a' })
  // A third call after the copying has succeeded must add nothing: the counts stay at 1 and 2.
  await run('read_file', { file_path: 'a' })
  expect([init.mock.calls.length, seed.mock.calls.length]).toEqual([1, 2])
  const copied = seed.mock.calls[1]?.[0].items.map(({ blobKey, targetFilename }) => `${blobKey} ${targetFilename}`)
  expect(copied).toEqual([
    expect.stringMatching(/^raw attachments\/\w{12}\/tides\.pdf$/),
    expect.stringMatching(/^text attachments\/\w{12}\/tides\.pdf_parsed\.txt$/),
    expect.stringMatching(/^raw-notes attachments\/\w{12}\/notes\.md$/),
    expect.stringMatching(/^raw-archive attachments\/\w{12}\/archive\.zip$/),
  ])
})

test('a room that can’t be made is told as a result, and tried again', async () => {
  const run = build()
  // Queued for one call. The second run gets the default answer, which shows that a failed
  // preparation isn't kept.
  init.mockResolvedValueOnce({ success: false, error: 'No space' })
  expect(await run('code_execution', { code: '' })).toBe('Exit code: 1\n\nStderr:\nSandbox init failed: No space')
  expect(await run('code_execution', { code: '' })).toContain(
    `${'x'.repeat(25_000)}\n\n... [truncated 1 characters] ...\n\nx`,
  )
})

test('a stop ends the script, or keeps it from starting', async () => {
  const run = build()
  const stop = new AbortController()
  // The stop comes in the middle of the run, and the script still ends with 0. The result must say
  // 130 all the same, and keep "half".
  execute.mockImplementation(async () => {
    stop.abort()
    return { stdout: 'half', stderr: '', exitCode: 0 }
  })
  const stopped = 'Exit code: 130\n\n'
  expect(await run('code_execution', { code: '' }, { abortSignal: stop.signal })).toBe(`${stopped}Stdout:\nhalf`)
  expect(kill).toHaveBeenCalledWith({ sessionId: 'chat', toolCallId: 'call' })
  // The signal is already aborted here, so the run ends before the script starts and execute stays
  // at one call.
  expect(await run('code_execution', { code: '' }, { abortSignal: stop.signal })).toBe(`${stopped}(no output)`)
  expect(execute).toHaveBeenCalledTimes(1)
})

test('where nothing confines it, code waits for the user', async () => {
  const run = build([], true)
  const command = 'node (legacy code_execution):\nrm()'
  // No approval at all, then one given for a different command. Both must throw with the command
  // that the user is to see.
  for (const context of [{}, { approved: true, approvalPreview: 'ls()' }])
    await expect(run('code_execution', { code: 'rm()' }, context)).rejects.toMatchObject({ command })
  expect(execute).not.toHaveBeenCalled()
  await run('code_execution', { code: 'rm()' }, { approved: true, approvalPreview: command })
  expect(execute).toHaveBeenCalledTimes(1)
})

// Each row holds the path given, the spy that must answer, the path it must receive and the start
// of the hint. The third shows /home/user being mapped to the working directory.
test.each([
  ['notes.md', readInRoom, 'notes.md', '\n\n[Showing lines 1-500 of 1200. Use offset=501 to continue.]'],
  ['/rooms/chat/notes.md', readInRoom, '/rooms/chat/notes.md', '\n\n[Showing'],
  ['/home/user/notes.md', readInRoom, 'notes.md', '\n\n[Showing'],
  ['/home/ann/notes.md', readOnHost, '/home/ann/notes.md', ''],
])('%s is read where it lies', async (file_path, read, filePath, hint) => {
  expect(await build()('read_file', { file_path })).toContain(`a${hint}`)
  expect(read).toHaveBeenCalledWith(expect.objectContaining({ filePath, sessionId: 'chat' }))
  // Reading on the host must not prepare a room.
  expect(init).toHaveBeenCalledTimes(read === readInRoom ? 1 : 0)
})

test('behind the end of a file there are no blank lines', async () => {
  // Empty content with start and end both at 9 would pass for a blank page, so the check against
  // the 4 lines has to win.
  readOnHost.mockResolvedValueOnce({ success: true, content: '', startLine: 9, endLine: 9, totalLines: 4 })
  expect(await build()('read_file', { file_path: '/home/ann/notes.md', offset: 9 })).toBe(
    'Error: Offset 9 is beyond end of file (4 lines total)',
  )
})

test('of a page that is too long the next one begins with the first line that is missing', async () => {
  // 600 lines of 199 characters and 599 line breaks make 119,999 characters, too many for one
  // answer.
  const lines = Array.from({ length: 600 }, (_, index) => `${index + 1}`.padEnd(199, '.'))
  const content = lines.join('\n')
  readOnHost.mockResolvedValue({ success: true, content, startLine: 1, endLine: 600, totalLines: 600 })
  const text = await build()('read_file', { file_path: '/var/log/syslog' })
  // The cut is read from the hint, so the test holds for other limits too. Without a hint, end and
  // next are undefined and the last check fails.
  const [, end, next] = /lines 1-(\d+) of 600\. Use offset=(\d+) to continue/.exec(text)?.map(Number) ?? []
  expect(text.split('\n\n')[0]).toBe(lines.slice(0, end).join('\n'))
  expect(next).toBe(Number(end) + 1)
})

test('a long result is read by its key', async () => {
  expect(await build()('read_file', { file_path: 'long', offset: 2, limit: 1 })).toBe(
    'two\n\n[Showing lines 2-2 of 3. Use offset=3 to continue.]',
  )
})
