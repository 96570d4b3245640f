/*
 * Checks the text a model gets from the knowledge base tools, with the controller's file listing
 * mocked. Each call runs a tool's execute and then its toModelOutput, so wording and paging are
 * tested together.
 */
import { expect, test, vi } from 'vitest'
import type { KnowledgeBaseFile } from '../../../../shared/knowledge-base/requests'
import { platform } from '../../../platform/desktop/platform'
import { getToolSet } from './knowledge-base-tools'

/**
 * The id doubles as the chunk count, so file 3 must read as "Chunks: 3".
 */
const file = (id: number, status: KnowledgeBaseFile['status'] = 'done') =>
  ({ id, filename: `${id}.md`, chunk_count: id, status }) as KnowledgeBaseFile

/** Calls a tool as the engine does, and gives what the model reads. */
async function call(name: string, input: object, isAgent = false) {
  // The tools are built anew for each call, which also fetches the file names once.
  const { tools } = await getToolSet(7, 'Notes', { isAgent })
  const tool = tools[name] as any
  return tool.toModelOutput({ output: await tool.execute(input) }).value
}

test('the model reads which files are ready, and pages through them', async () => {
  const controller = platform.getKnowledgeBaseController()
  const list = vi.spyOn(controller, 'listFilesPaginated').mockResolvedValue([file(3), file(2, 'failed')])
  expect((await getToolSet(7, 'Notes', { isAgent: false })).description).toContain('documents:\n- "3.md"\n\n')
  expect(await call('list_files', { page: 2, pageSize: 20 })).toBe('File 1\nName: 3.md\nID: 3\nChunks: 3')
  // Page 2 of 20 files starts at offset 40. The failed file 2 came back with that page but is
  // missing from the text.
  expect(list).toHaveBeenLastCalledWith(7, 40, 20)
  list.mockResolvedValue([])
  expect((await getToolSet(7, 'Notes', { isAgent: true })).description).toContain('(No files available yet)')
  expect(await call('list_files', { page: 0, pageSize: 20 })).toBe('No results found.')
})

// The hints are plain strings, which the list formatters pass on unchanged.
test('a call without anything to look for gets a hint in place of a failure', async () => {
  vi.spyOn(platform.getKnowledgeBaseController(), 'listFilesPaginated').mockResolvedValue([])
  expect(await call('get_files_meta', { fileIds: [] })).toBe('Please provide an array of file IDs.')
  expect(await call('read_file_chunks', { chunks: [] })).toBe('Please provide an array of chunks to read.')
})
