/*
 * Runs addDraftFiles against real Draft objects and checks two things: which files the draft holds
 * afterwards, and which notices people got. Each test starts with no toasts and a fresh
 * application. Local parsing is replaced by a promise that never settles, so what is checked right
 * after a call can't depend on how fast a file is read.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createTestApplication } from '../../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { rememberFileNativePath } from '../../../../platform/storage/file-paths'
import { Draft } from '../../../../platform/ui-state/drafts'
import { uiStore } from '../../../../platform/ui-state/ui-store'
import { addDraftFiles } from './add-draft-files'

beforeEach(async () => {
  uiStore.setState({ toasts: [] })
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  vi.spyOn(platform, 'parseFileLocally').mockReturnValue(new Promise(() => {}))
})

const toasts = () => uiStore.getState().toasts.map(({ content }) => content)
const names = ({ files }: Draft) => files.map(({ file }) => file.name)

test('twenty files are attached, however fast they come, and those that are there already are welcome', async () => {
  const draft = new Draft('full')
  // Empty files with a fixed time, so their keys differ only by name.
  const files = Array.from({ length: 22 }, (_, index) => new File([], `${index}.md`, { lastModified: 1 }))
  // The two calls overlap: the first brings 0 to 11, the second 10 to 21. Files 10 and 11 count
  // once, 12 to 19 fill the draft up to twenty, and 20 and 21 are left over with a single notice.
  await Promise.all([addDraftFiles(draft, files.slice(0, 12)), addDraftFiles(draft, files.slice(10))])
  expect(names(draft)).toEqual(files.slice(0, 20).map(({ name }) => name))
  expect(toasts()).toEqual(['You can attach up to 20 files. The extra files were skipped.'])
  // These three are in the full draft already, so neither the count nor the number of notices
  // changes.
  await addDraftFiles(draft, files.slice(0, 3))
  expect([draft.files.length, toasts().length]).toEqual([20, 1])
})

test('files of the same name, size and time in two folders are two files', async () => {
  // Gives out the paths in the order of the lookups. The list is declared further down, which
  // works because this runs only once files are added.
  vi.spyOn(platform, 'getLocalFilePath').mockImplementation(async file =>
    rememberFileNativePath(file, paths.shift() ?? ''),
  )
  const paths = ['/a/index.ts', '/b/index.ts']
  const draft = new Draft('twins')
  await addDraftFiles(draft, [
    new File([], 'index.ts', { lastModified: 1 }),
    new File([], 'index.ts', { lastModified: 1 }),
  ])
  // Path, size and time make up the key. Only the path tells these two apart.
  expect(draft.files.map(({ key }) => key)).toEqual(['file:/a/index.ts-0-1', 'file:/b/index.ts-0-1'])
})

test('what can not be attached is told once for each reason, and the rest is', async () => {
  const draft = new Draft('mixed')
  // One byte over the limit.
  const large = new File([new ArrayBuffer(50 * 1024 * 1024 + 1)], 'large.pdf')
  // Two audio files share one notice, and a name without an extension is named in its own.
  const others = ['a.mp3', 'b.mp3', 'c.key', 'notes', 'd.md'].map(name => new File([], name))
  await addDraftFiles(draft, [large, ...others])
  expect(toasts()).toEqual([
    'Chat attachments must be 50 MB or smaller.',
    'Audio files are not supported',
    'iWork files (Pages, Keynote) are not supported. Please export to PDF or Office format.',
    'Unsupported file type: notes',
  ])
  expect(names(draft)).toEqual(['d.md'])
})

test('an agent gets files of every type, as it opens them with its own tools', async () => {
  vi.spyOn(platform, 'storeRawCopy').mockResolvedValue(true)
  vi.spyOn(platform, 'getStoreBlob').mockResolvedValue(null)
  vi.spyOn(platform, 'setStoreBlob').mockResolvedValue()
  const draft = new Draft('work')
  // The size limit holds for agents too, though the type no longer matters.
  const large = new File([new ArrayBuffer(50 * 1024 * 1024 + 1)], 'large.zip')
  await addDraftFiles(draft, [large, ...['a.zip', 'b.key', 'notes'].map(name => new File(['x'], name))], {
    agentMode: true,
  })
  expect(toasts()).toEqual(['Chat attachments must be 50 MB or smaller.'])
  // Polled, because adding does not wait for the files to be prepared.
  await expect.poll(() => draft.files.map(({ status }) => status)).toEqual(['completed', 'completed', 'completed'])
  expect(draft.files.map(({ prepared }) => prepared?.rawStorageKey)).not.toContain(undefined)
})
