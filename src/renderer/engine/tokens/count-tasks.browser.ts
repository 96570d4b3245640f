/*
 * Runs countTasks on a single attachment, with the stored text mocked, and compares the result
 * with what the tokenizer library gives for the same frame and content. The cases are a worker
 * that can't be had, a full file, a preview and a file that is gone.
 */
import { countTokens } from 'gpt-tokenizer/encoding/cl100k_base'
import { expect, test, vi } from 'vitest'
import { storage } from '../../platform/storage'
import { countTasks } from './count-tasks'

/**
 * More lines than the 100 of a preview, and an "ö" in each, so that bytes and characters differ.
 */
const lines = Array.from({ length: 250 }, (_, index) => `Line ${index}: Zwölf`)
/**
 * Spaces and line breaks cost tokens too, so this has to match the real frame to the character.
 */
const wrapper = (note: string) => `

<ATTACHMENT_FILE>
<FILE_INDEX>1</FILE_INDEX>
<FILE_NAME>tide.txt</FILE_NAME>
<FILE_KEY>key</FILE_KEY>
<FILE_LINES>250</FILE_LINES>
<FILE_SIZE>${new TextEncoder().encode(lines.join('\n')).length} bytes</FILE_SIZE>
<FILE_CONTENT>
</FILE_CONTENT>
${note}</ATTACHMENT_FILE>
`
const cut =
  '<TRUNCATED>Content truncated. Showing first 100 of 250 lines. Use read_file or search_file_content tool with FILE_KEY="key" to read more content.</TRUNCATED>\n'

const count = (contentMode: 'full' | 'preview', storageKey = 'key') => {
  const attachment = { id: 'f', name: 'tide.txt', fileType: 'text/plain', storageKey }
  const task = { type: 'attachment', messageId: 'm', tokenizerType: 'default', attachment, contentMode } as const
  return countTasks([task], new AbortController().signal)
}

test('a file that the worker can not count is estimated, or it would be tried again with every message', async () => {
  vi.spyOn(storage, 'getBlob').mockResolvedValue(lines.join('\n'))
  vi.stubGlobal('Worker', undefined)
  const [counted] = await count('full', 'uncounted')
  vi.unstubAllGlobals()
  // The content has 3889 characters, which at 0.25 each come to 973 tokens even before the frame
  // is added.
  expect(counted?.tokens).toBeGreaterThan(lines.length)
  expect(counted?.size?.lineCount).toBe(250)
})

test.each([
  ['full', wrapper(''), lines],
  ['preview', wrapper(cut), lines.slice(0, 100)],
] as const)('a file costs what it takes in a request: %s', async (contentMode, frame, content) => {
  vi.spyOn(storage, 'getBlob').mockResolvedValue(lines.join('\n'))
  const [counted] = await count(contentMode)
  // Added up from two counts, since tokens could merge across the seam of one joined text.
  expect(counted?.tokens).toBe(countTokens(frame) + countTokens(content.join('\n')))
  expect(counted?.size?.lineCount).toBe(250)
})

test('a file whose text is gone counts as empty', async () => {
  vi.spyOn(storage, 'getBlob').mockRejectedValue(new Error('no such file'))
  expect(await count('full', 'gone')).toEqual([{ tokens: 0, size: { lineCount: 0, byteLength: 0 } }])
})
