/*
 * Runs prepareFileAttachment as a whole on a test application, with the platform's storing and
 * parsing replaced by spies. Stored texts land in a map, where tests find them under the
 * storageKey of the result. The setup before each test makes a parser that succeeds, and a test
 * then changes the settings or a single answer to reach its case.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MineruParseResult } from '../../../shared/knowledge-base/requests'
import type { DocumentParserConfig } from '../../../shared/settings/settings'
import { createTestApplication } from '../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { prepareFileAttachment } from './prepare-file-attachment'

/**
 * The controller itself is not kept, so this signal can't be aborted, and every failure here takes
 * the way of one that people still wait for.
 */
const { signal } = new AbortController()
const blobs = new Map<string, string>()
const report = new File(['%PDF'], 'report.pdf', { lastModified: 1 })

// A new application each time keeps a parser or a vector model that one test chooses out of the
// next. The answers of the spies are set anew as well, since tests override them.
beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  blobs.clear()
  vi.spyOn(platform, 'getStoreBlob').mockImplementation(async key => blobs.get(key) ?? null)
  vi.spyOn(platform, 'setStoreBlob').mockImplementation(async (key, text) => void blobs.set(key, text))
  vi.spyOn(platform, 'storeRawCopy').mockResolvedValue(true)
  vi.spyOn(platform, 'parseFileLocally').mockResolvedValue({ isSupported: true, text: 'The heron stood.\nIt waited.' })
})

/**
 * The other extension settings are spread in first, because the update replaces the extension
 * object as a whole.
 */
const chooseParser = (documentParser: DocumentParserConfig) =>
  rendererApplication.settings.updateSettings(({ extension }) => ({ extension: { ...extension, documentParser } }))

/**
 * Chooses MinerU and fixes its answer in one step. The spy is returned so that a test can check
 * what the parser was called with.
 */
const answerOfMineru = (answer: MineruParseResult) => {
  chooseParser({ type: 'mineru', mineru: { apiToken: 'key' } })
  return vi.spyOn(platform, 'parseFileWithMineru').mockResolvedValue(answer)
}

test('the parser of the settings reads what is no plain text', async () => {
  const parse = answerOfMineru({ success: true, content: '# Herons' })
  const prepared = await prepareFileAttachment(report, { signal })
  expect(prepared).toMatchObject({ content: '# Herons', parserType: 'mineru' })
  expect(blobs.get(prepared.storageKey)).toBe('# Herons')
  expect(parse).toHaveBeenCalledWith(report, 'key', signal)
  // MinerU is still the chosen parser here, yet a Markdown file counts as plain text and is read
  // locally.
  const notes = new File(['# Notes'], 'notes.md', { lastModified: 1 })
  expect(await prepareFileAttachment(notes, { signal })).toMatchObject({ parserType: 'local' })
})

test('nobody waits until a long text is counted', async () => {
  // 17 characters times 40,000 make 680,000 bytes, which is over the 512 * 1024 = 524,288 up to
  // which the full text is counted at once. Only the preview counts are there then. The last line
  // break opens one more, empty line, hence 40,001.
  const text = 'The heron stood.\n'.repeat(40_000)
  vi.mocked(platform.parseFileLocally).mockResolvedValue({ isSupported: true, text })
  const { tokenCountMap = {}, lineCount } = await prepareFileAttachment(report, { signal })
  expect([Object.keys(tokenCountMap), lineCount]).toEqual([['default_preview', 'deepseek_preview'], 40_001])
})

// The first row is the one that meets all conditions for retrieval. Each of the others changes one
// thing: no vector model, a kind of file that isn't searched, a text that is too short, and one
// that is too long.
test.each([
  [300_000, 'report.pdf', true, 'session-retrieval'],
  [300_000, 'report.pdf', false, 'inline'],
  [300_000, 'report.csv', true, 'inline'],
  [250_000, 'report.pdf', true, 'inline'],
  [7_000_000, 'report.pdf', true, 'inline'],
])(
  'of a text of %i bytes in %s, with a model for vectors: %s, the model gets it %s',
  async (length, name, hasModel, mode) => {
    if (hasModel) {
      rendererApplication.settings.updateSettings({ defaultEmbeddingModel: { provider: 'openai', model: 'vectors' } })
    }
    // Each "a " is two bytes, so half as many repeats give exactly the length in the table.
    vi.mocked(platform.parseFileLocally).mockResolvedValue({ isSupported: true, text: 'a '.repeat(length / 2) })
    const { ragMode, tokenCountMap } = await prepareFileAttachment(new File(['x'], name), { signal })
    // The full count is missing for a text that is searched and for one above 524,288 bytes. So
    // the inline rows of 300,000 and 250,000 have it, and the one of 7,000,000 has not.
    expect([ragMode, tokenCountMap?.default === undefined]).toEqual([mode, mode !== 'inline' || length > 512 * 1024])
  },
)

test('a file becomes a text that is stored, measured and counted', async () => {
  const prepared = await prepareFileAttachment(report, { signal })
  // The 27 bytes are 16 for the first sentence, 1 for the line break and 10 for the second
  // sentence.
  expect(prepared).toMatchObject({ file: report, ragMode: 'inline', lineCount: 2, byteLength: 27, parserType: 'local' })
  expect(blobs.get(prepared.storageKey)).toBe('The heron stood.\nIt waited.')
  const counts = ['default', 'default_preview', 'deepseek', 'deepseek_preview'].map(
    key => prepared.tokenCountMap?.[key],
  )
  expect(counts).toEqual(Array(4).fill(expect.any(Number)))
})

// Each case is a function, so that it runs after the setup and overrides its answers. With ENOSPC
// the storing fails on the second attempt too, so the quota code is still what comes back.
test.each<[string, () => unknown]>([
  ['local_parser_failed', () => vi.mocked(platform.parseFileLocally).mockResolvedValue({ isSupported: false })],
  [
    'local_parser_pdf_password_protected',
    () =>
      vi
        .mocked(platform.parseFileLocally)
        .mockResolvedValue({ isSupported: false, errorCode: 'local_parser_pdf_password_protected' }),
  ],
  [
    'empty_attachment_content',
    () => vi.mocked(platform.parseFileLocally).mockResolvedValue({ isSupported: true, text: ' \n' }),
  ],
  ['file_preprocess_failed', () => vi.mocked(platform.parseFileLocally).mockRejectedValue(new Error('Gone'))],
  [
    'file_storage_quota_exceeded',
    () => vi.mocked(platform.setStoreBlob).mockRejectedValue(new Error('ENOSPC: no space left on device, write')),
  ],
  ['document_parser_not_configured', () => chooseParser({ type: 'none' })],
  ['mineru_api_token_required', () => chooseParser({ type: 'mineru', mineru: { apiToken: ' ' } })],
  // A token that was refused, and a picture without words.
  ['third_party_parser_failed', () => answerOfMineru({ success: false, error: 'A0202' })],
  ['empty_attachment_content', () => answerOfMineru({ success: true, content: '\n' })],
])('what went wrong is told: %s', async (error, breakIt) => {
  breakIt()
  // The whole result is compared, so a failure may not bring along a text, a key or counts from a
  // step that had worked.
  expect(await prepareFileAttachment(report, { signal })).toEqual({ file: report, content: '', storageKey: '', error })
})

test('in work mode a file that nobody can read is attached as it is', async () => {
  const prepared = await prepareFileAttachment(new File(['x'.repeat(2048)], 'a.zip'), { signal, agentMode: true })
  expect(prepared).toMatchObject({ content: '[File: a.zip (2.0 KB)]', parserType: 'sandbox-raw', ragMode: 'inline' })
})

test("what this machine can't read goes to the hosted service, if people have chosen its parser", async () => {
  // One spy plays both parsers: it fails on a plain call and succeeds on one with the hosted
  // option. Calls left from earlier tests are cleared, because they are counted below.
  const parse = vi
    .mocked(platform.parseFileLocally)
    .mockClear()
    .mockImplementation(async (_, options) =>
      options?.hosted ? { isSupported: true, text: 'The heron stood.' } : { isSupported: false },
    )
  // Without the service's parser in the settings, the local failure is final. The single call
  // proves that no hosted attempt followed.
  expect(await prepareFileAttachment(report, { signal })).toMatchObject({ error: 'local_parser_failed' })
  expect(parse).toHaveBeenCalledOnce()
  chooseParser({ type: 'parlane-ai' })
  expect(await prepareFileAttachment(report, { signal })).toMatchObject({
    content: 'The heron stood.',
    parserType: 'parlane-ai',
  })
  parse.mockResolvedValue({ isSupported: false, errorCode: 'parser_sign_in_required' })
  const other = new File(['%PDF'], 'other.pdf')
  expect(await prepareFileAttachment(other, { signal })).toMatchObject({ error: 'parser_sign_in_required' })
})
