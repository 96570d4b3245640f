import { expect, test, vi } from 'vitest'
import { type AttachmentParts, AttachmentService, type ParsedFile } from './attachment-service'

type Options = { signal: AbortSignal }

/**
 * Items and texts share one map, which works because the service gives their keys different
 * endings. `parts` come last, so a test can replace any of them.
 */
function createService(parts: Partial<AttachmentParts<Options>> = {}) {
  const stored = new Map<string, unknown>()
  const parse = vi.fn(async (file: File): Promise<ParsedFile> => ({ content: await file.text(), parserType: 'local' }))
  const service = new AttachmentService<Options>({
    storage: {
      getItem: async (key, initial) => (stored.get(key) as typeof initial) ?? initial,
      setItem: (key, value) => void stored.set(key, value),
      getBlob: async key => (stored.get(key) as string) ?? null,
      setBlob: async (key, text) => void stored.set(key, text),
    },
    storeRawCopy: async () => true,
    parse,
    // Hands back a count that was stored before and makes one up only for a new text.
    analyze: async (_, { tokenCountMap }) => ({ tokenCountMap: tokenCountMap ?? { default: 7 } }),
    ...parts,
  })
  // Size and `lastModified` are part of the key, so fixing them makes a second pick the same file:
  // 8 bytes and 1 give "-8-1".
  const prepare = (name: string, signal = new AbortController().signal) =>
    service.prepareOrThrow(new File(['The tide'], name, { lastModified: 1 }), { signal })
  return { prepare, parse, stored }
}

test.each([
  ['tide.md', undefined],
  ['tide.pdf', 'file:tide.pdf-8-1_raw'],
])('%s is read once, also when it is picked again', async (name, rawStorageKey) => {
  const analyze = vi.fn(async () => ({ tokenCountMap: { default: 7 } }))
  const { prepare, parse } = createService({ analyze })
  const first = await prepare(name)
  expect(first).toMatchObject({ content: 'The tide', storageKey: `file:${name}-8-1`, parserType: 'local' })
  expect(first.rawStorageKey).toBe(rawStorageKey)
  expect(await prepare(name)).toEqual(first)
  expect(parse).toHaveBeenCalledOnce()
  // The second analysis receives the count that the first one stored.
  expect(analyze).toHaveBeenLastCalledWith(
    expect.anything(),
    expect.objectContaining({ tokenCountMap: { default: 7 } }),
    expect.anything(),
  )
})

test.each([
  ['no room', async () => Promise.reject(new Error('ENOSPC'))],
  ['no path', async () => false],
])(
  'a copy that was not made is not named, and without it a file that nobody has read fails: %s',
  async (_, storeRawCopy) => {
    const { prepare, parse } = createService({ storeRawCopy })
    expect((await prepare('tide.pdf')).rawStorageKey).toBeUndefined()
    // A placeholder makes the copy the only thing worth having, so the same failure that the PDF
    // survives now rejects.
    parse.mockResolvedValueOnce({ content: '[File]', parserType: 'sandbox-raw', skipAnalysisAndMetadata: true })
    await expect(prepare('tide.zip')).rejects.toThrow()
  },
)

test('what stood in place of an unread file is not taken for its text', async () => {
  const { prepare, parse } = createService()
  // The placeholder is stored as text but without a parser's name, so the second pick parses
  // again. The mock applies once, and the real text then comes from the default parser.
  parse.mockResolvedValueOnce({ content: '[File]', parserType: 'sandbox-raw', skipAnalysisAndMetadata: true })
  expect(await prepare('tide.pdf')).toMatchObject({ content: '[File]', ragMode: 'inline' })
  expect((await prepare('tide.pdf')).content).toBe('The tide')
})

test('nothing is kept of a file that nobody waits for any more', async () => {
  const removed = new AbortController()
  const { prepare, parse, stored } = createService()
  // Aborts while the file is being parsed: the service checks the signal right after that, before
  // it starts to write anything.
  parse.mockImplementationOnce(async () => {
    removed.abort()
    return { content: 'The tide', parserType: 'local' }
  })
  await expect(prepare('tide.pdf', removed.signal)).rejects.toThrow('aborted')
  expect([...stored]).toEqual([])
})
