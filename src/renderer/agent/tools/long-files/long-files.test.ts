/*
 * Checks the tools for long attachments from three sides: the file lists in the description, the
 * plan sent with a search, and the text made of results. The controller is spied on once for the
 * whole file, so each test sets the attachments it needs before it builds a tool set.
 */
import { expect, test, vi } from 'vitest'
import { platform } from '../../../platform/desktop/platform'
import { formatAttachments, formatParents, formatSearchResults } from './long-file-output'
import { getToolSet } from './long-file-tools'

const controller = platform.getSessionAttachmentRagController()
const list = vi.spyOn(controller, 'getAttachments')
const query = vi.spyOn(controller, 'query').mockResolvedValue([])

/**
 * Cuts out the part between the first heading and the tools, so that the tests don't depend on the
 * guidance around it.
 */
const describeFiles = async (...files: [filename: string, status: string][]) => {
  list.mockResolvedValue(files.map(([filename, status]) => ({ filename, status })) as never)
  const { description } = await getToolSet([1], {})
  return description.slice(description.indexOf('### '), description.indexOf('\n### Tools'))
}

test('a model is told which files it can search, and which not', async () => {
  expect(await describeFiles(['a', 'ready'], ['b', 'ready'], ['c', 'pending'], ['d', 'indexing'])).toBe(
    '### Ready files\n- "a"\n- "b"\n\n### Still indexing\n- "c" (pending)\n- "d" (indexing)\n',
  )
  expect(await describeFiles(['e', 'failed'])).toBe('### Ready files\n(None yet)\n\n### Failed\n- "e"\n')
})

// Covers the default, a limit above the maximum and one below the minimum.
test.each([
  [{}, 8],
  [{ limit: 30 }, 12],
  [{ limit: 0 }, 1],
])('a search with %o gives at most %i places', async (input, finalTopK) => {
  // getToolSet reads the attachments for its description, even where only the search matters.
  list.mockResolvedValue([])
  // The model's own name holds a colon, which must survive in "own:rerank:2".
  const defaultRerankModel = { provider: 'own', model: 'rerank:2' }
  const { tools } = await getToolSet([7], { defaultRerankModel })
  await tools.query_session_attachment?.execute?.({ query: 'tides', ...input }, {} as never)
  expect(query).toHaveBeenLastCalledWith({
    attachmentIds: [7],
    query: 'tides',
    plan: { recallTopK: 20, finalTopK, rerank: { enabled: true, model: 'own:rerank:2' } },
  })
})

// The sparse items show what is left out: an empty attachment keeps only its numbered name, and a
// start page alone gives no "Pages" line. A chunk count of 0 stays.
test.each([
  [
    formatAttachments,
    [{ id: 3, filename: 'a.pdf', status: 'ready', chunkCount: 0 }, {}],
    'Attachment 1\nName: a.pdf\nID: 3\nStatus: ready\nChunks: 0\n\nAttachment 2\nName: Attachment 2',
  ],
  [
    formatSearchResults,
    [{ filename: 'a.pdf', sectionPath: 'One', parentId: 4, score: 0.87654, text: 'High tide' }],
    'Result 1\nAttachment: a.pdf\nSection: One\nParent ID: 4\nScore: 0.877\nText:\nHigh tide',
  ],
  [
    formatParents,
    [
      { pageStart: 3, text: 'Low' },
      { filename: 'a.pdf', pageStart: 3, pageEnd: 4, text: 'High' },
    ],
    'Parent block 1\nAttachment: Unknown attachment\nText:\nLow\n\nParent block 2\nAttachment: a.pdf\nPages: 3-4\nText:\nHigh',
  ],
  [formatSearchResults, [], 'No results found.'],
])('a model reads what it found: %#', (format, output, text) => expect(format(output)).toBe(text))
