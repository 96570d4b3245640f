/*
 * Drives the knowledge base page in a real browser against a controller that lives in memory.
 * Before each test the stores, the lists of bases and files and the mocked platform are set up
 * anew, then the application is bootstrapped. A test adjusts that state, shows the page, acts
 * through roles and names as people would, and checks the page, the toasts or the controller's
 * calls. Several tests also look for accessibility faults while a dialog or list is open.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type {
  KnowledgeBase,
  KnowledgeBaseChunkReference,
  KnowledgeBaseFile,
} from '../../../../shared/knowledge-base/requests'
import { createTestApplication } from '../../../application/test-application'
import { authInfoStore } from '../../../models/hosted/auth-info'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import type { KnowledgeBaseController } from '../../../platform/desktop/knowledge-base-platform'
import { platform } from '../../../platform/desktop/platform'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { KnowledgeBasePage } from './knowledge-base-page'

/**
 * Vitest moves vi.mock above the imports, so what its factory uses must be hoisted too. The models
 * are read at call time, which lets beforeEach set them after the mock exists.
 */
const hosted = vi.hoisted(() => ({ models: undefined as { embedding: string; vision?: string } | undefined }))
vi.mock('../../../models/hosted/remote-config', () => ({
  fetchRemoteConfig: async () => ({ knowledge_base_models: hosted.models }),
}))

// The confirmation before a delete is opened by its name, so the dialogs must be registered before
// a test asks for one.
registerSharedDialogs()

/**
 * It has no providerMode and an embedding model of openai, so usesHostedModels gives false and the
 * card shows parser and models. The provider of the rerank model is not among those in the test
 * settings.
 */
const base: KnowledgeBase = {
  id: 7,
  name: 'Herons',
  embeddingModel: 'openai:text-embedding-3-small',
  rerankModel: 'gone:rank-1',
  visionModel: null,
  documentParser: { type: 'local' },
  createdAt: '2026-01-31 17:05:00',
}
/**
 * A template: tests spread it and override what matters to them, above all id, filename and
 * status.
 */
const file: KnowledgeBaseFile = {
  id: 1,
  kb_id: base.id,
  filename: 'birds.pdf',
  filepath: '/home/me/birds.pdf',
  mime_type: 'application/pdf',
  file_size: 2048,
  chunk_count: 0,
  total_chunks: 0,
  status: 'pending',
  error: null,
  createdAt: Date.UTC(2026, 0, 31, 17, 5),
  parsed_remotely: 0,
  parser_type: 'local',
}

/** What the main process holds. */
let bases: KnowledgeBase[]
let files: KnowledgeBaseFile[]
let controller: KnowledgeBaseController

const toasts = () => uiStore.getState().toasts.map(({ content }) => content)
/**
 * Replaces the file in the list and leaves the old object as it was. The controller's pause,
 * resume and retry use it, and a test can call it directly to play progress made in the main
 * process.
 */
const change = (id: number, changed: Partial<KnowledgeBaseFile>) => {
  files = files.map(known => (known.id === id ? { ...known, ...changed } : known))
  return { success: true }
}

beforeEach(async () => {
  await page.viewport(1000, 900)
  localStorage.clear()
  // The second argument replaces the whole state instead of merging, so toasts from an earlier
  // test can't show up in the next one's list.
  uiStore.setState(uiStore.getInitialState(), true)
  authInfoStore.setState({ accessToken: null, refreshToken: null })
  hosted.models = { embedding: 'parlane-ai:embed-1', vision: 'parlane-ai:see-1' }
  bases = [base]
  files = []
  // The mocks read bases and files when they are called, so a test may assign new lists after this
  // and the page will get them.
  controller = {
    list: vi.fn(async () => bases),
    findDamaged: vi.fn(async () => null),
    create: vi.fn(async ({ name, embeddingModel }) => {
      bases = [...bases, { ...base, id: bases.length + 1, name, embeddingModel, rerankModel: null }]
    }),
    update: vi.fn(async ({ id, name = '' }) => {
      bases = bases.map(known => (known.id === id ? { ...known, name } : known))
    }),
    delete: vi.fn(async id => {
      bases = bases.filter(known => known.id !== id)
    }),
    countFiles: vi.fn(async () => files.length),
    listFilesPaginated: vi.fn(async (_, offset = 0, limit = 20) => files.slice(offset, offset + limit)),
    uploadFile: vi.fn(async (_, { name, size, type }) => {
      // Newest first, the order that the test of the long list relies on too. The first upload
      // into an empty list gets id 1.
      const id = files.length + 1
      files = [{ ...file, id, filename: name, file_size: size, mime_type: type }, ...files]
      return { id }
    }),
    deleteFile: vi.fn(async id => {
      files = files.filter(known => known.id !== id)
      return { success: true }
    }),
    retryFile: vi.fn(async id => change(id, { status: 'pending', error: null })),
    pauseFile: vi.fn(async id => change(id, { status: 'paused' })),
    resumeFile: vi.fn(async id => change(id, { status: 'pending' })),
    readFileChunks: vi.fn(async (_: number, chunks: readonly KnowledgeBaseChunkReference[]) =>
      chunks.map(chunk => ({ ...chunk, filename: 'birds.pdf', text: `Heron ${chunk.chunkIndex}. ${'x'.repeat(400)}` })),
    ),
    search: vi.fn(async () => []),
    getFilesMeta: vi.fn(async () => []),
    testMineruConnection: vi.fn(async token => ({ success: token === 'right', error: 'The token is invalid' })),
  }
  // Set again before each test, so a platform or controller that one test changes doesn't carry
  // over to the next.
  vi.spyOn(platform, 'getKnowledgeBaseController').mockReturnValue(controller)
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getArch').mockResolvedValue('x64')
  // An empty path plays a file that isn't on the disk, which makes uploadFile throw before it
  // reaches the controller.
  vi.spyOn(platform, 'getLocalFilePath').mockImplementation(async ({ name }) =>
    name === 'unsaved.txt' ? '' : `/home/me/${name}`,
  )
  // Whatever calls the global fetch gets a 503 at once, so no test depends on a network.
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
  // An API key for openai is configured, so its models can be chosen. Bootstrapping is awaited, so
  // tests start with an application that is ready.
  setRendererApplication(createTestApplication({ settings: { __version: 6, providers: { openai: { apiKey: 'k' } } } }))
  await rendererApplication.bootstrap()
})

const show = () => showOnPage(<KnowledgeBasePage />)

/**
 * Locators look up their element anew at each use. A test can therefore make one before the dialog
 * is open and keep it while the dialog closes and opens again.
 */
const dialog = (name: string) => page.getByRole('dialog', { name })
const card = (name: string) => page.getByRole('region', { name })

test('a base is made with a model of any provider, also after a first attempt that failed', async () => {
  // Without bases the page offers a button to create the first one, and this test goes that way.
  bases = []
  show()
  await page.getByRole('button', { name: 'Create First Knowledge Base' }).click()
  const form = dialog('Create Knowledge Base')
  const create = form.getByRole('button', { name: 'Create' })
  await userEvent.keyboard('Herons') // The field has the focus.
  // A name alone isn't enough: the embedding model is still missing.
  await expect.element(create).toBeDisabled()
  await form.getByRole('button', { name: /^Embedding Model/ }).click()
  await page.getByText('text-embedding-3-small', { exact: true }).click()
  await form.getByRole('combobox', { name: 'Document Parser' }).click()
  await page.getByRole('option', { name: 'MinerU' }).click()
  // The mocked connection test accepts only the token "right". Typing another token must clear the
  // former result, so the status is expected to be empty before a new test is run.
  await form.getByPlaceholder('Enter your MinerU API token').fill('wrong')
  await form.getByRole('button', { name: 'Test Connection' }).click()
  await expect.element(form.getByRole('status')).toMatchTextContent('The token is invalid')
  await form.getByPlaceholder('Enter your MinerU API token').fill('right')
  await expect.element(form.getByRole('status')).toBeEmptyDOMElement()
  expect(await findAccessibilityFaults()).toEqual([])

  // Only the first attempt is rejected. The second click finds the form still filled and reaches
  // the usual mock, which adds the base.
  vi.mocked(controller.create).mockRejectedValueOnce(new Error('The disk is full'))
  await create.click()
  await expect.poll(toasts).toEqual(['Failed to create knowledge base, Error: The disk is full'])
  await create.click()
  await expect.element(card('Herons')).toBeVisible()
  // The dialog was opened with the button for the first base, but now that there is one, the focus
  // is expected on Add.
  await expect.element(page.getByRole('button', { name: 'Add', exact: true })).toHaveFocus()
  expect(controller.create).toHaveBeenLastCalledWith(
    expect.objectContaining({
      name: 'Herons',
      embeddingModel: 'openai:text-embedding-3-small',
      documentParser: { type: 'mineru', mineru: { apiToken: 'right' } },
      providerMode: 'custom',
    }),
  )
})

test('a new base begins with the embedding model that people have chosen for all', async () => {
  // The default is set before the page is shown. The test then types only a name and presses
  // Enter, so the model that reaches the controller must come from this setting.
  const defaultEmbeddingModel = { provider: 'openai', model: 'text-embedding-3-large' }
  await rendererApplication.settings.updateSettings({ defaultEmbeddingModel })
  show()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  await expect.element(dialog('Create Knowledge Base')).toBeVisible()
  await userEvent.keyboard('Egrets{Enter}')
  await expect.element(card('Egrets')).toBeVisible()
  expect(controller.create).toHaveBeenCalledWith(
    expect.objectContaining({ embeddingModel: 'openai:text-embedding-3-large' }),
  )
})

test('whoever looks for bases that were damaged is told where they are', async () => {
  bases = []
  // Overrides the null of beforeEach, which stands for no damaged bases. The path must appear in
  // the alert, so that people can find the folder.
  vi.mocked(controller.findDamaged).mockResolvedValue('/home/me/bases-damaged')
  show()
  await expect.element(page.getByRole('alert')).toMatchTextContent('put aside as /home/me/bases-damaged.')
})

test('a base gets another name, or goes; one that could not be deleted stays', async () => {
  show()
  await card('Herons').getByRole('button', { name: 'Edit' }).click()
  const form = dialog('Edit Knowledge Base')
  await form.getByLabelText('Name').fill(' Egrets ')
  expect(await findAccessibilityFaults()).toEqual([])
  await userEvent.keyboard('{Enter}')
  await expect.element(card('Egrets')).toBeVisible()

  // Fails once, so the same helper can run twice. The second run doesn't press Edit again, which
  // proves that the dialog stayed open and was no longer busy after the failure.
  vi.mocked(controller.delete).mockRejectedValueOnce(new Error('database is locked'))
  await page.getByRole('button', { name: 'Edit' }).click()
  const remove = async () => {
    await form.getByRole('button', { name: 'Delete' }).click()
    await dialog('Delete Knowledge Base').getByRole('button', { name: 'Delete' }).click()
  }
  await remove()
  await expect.poll(toasts).toEqual(['Failed to delete knowledge base, Error: database is locked'])
  await expect.element(card('Egrets')).toBeVisible()
  await remove()
  // Herons, renamed to Egrets, was the only base, so deleting it leads back to the empty page.
  await expect.element(page.getByText('No Knowledge Base Yet')).toBeVisible()
})

test('what is dropped on a base goes in, and whatever does not is named', async () => {
  show()
  await card('Herons').getByRole('button', { name: 'Add File' }).click()
  const zone = page.getByRole('button', { name: /^Drag and drop files here/ })
  const large = new File([], 'large.txt', { type: 'text/plain' })
  // One byte over the limit: 50 * 1024 * 1024 + 1 = 52,428,801. The size is only pretended, so no
  // such amount of memory is needed.
  Object.defineProperty(large, 'size', { value: 50 * 1024 * 1024 + 1 })
  const dropped = [new File(['%PDF'], 'birds.PDF'), new File(['x'], 'old.doc'), new File(['x'], 'heron.png'), large]
  // The one rejection hits refused.txt, the first file to reach the controller. The file without a
  // path never gets there, and birds.PDF comes after.
  vi.mocked(controller.uploadFile).mockRejectedValueOnce(new Error('Invalid file metadata'))
  const drop = (files: readonly File[]) => {
    const dataTransfer = new DataTransfer()
    const event = new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer })
    // A real transfer copies its files, and the large one would be small again.
    Object.defineProperty(event, 'dataTransfer', { value: { types: ['Files'], items: [], files } })
    zone.element().dispatchEvent(event)
  }
  // Six files are dropped. Two have unsupported formats, which leaves four for uploadFiles: one is
  // oversized, one refused, one has no path and one goes in, hence "1 of 4" and three failed.
  drop([new File(['x'], 'refused.txt'), new File(['x'], 'unsaved.txt'), ...dropped])
  await expect.element(page.getByText('birds.PDF')).toBeVisible()
  // The order is part of the check. unsaved.txt fails as soon as its path is known, refused.txt
  // one step later in the controller, and the summary waits for both. No polling is needed, as the
  // summary is added before the list is refreshed and birds.PDF appears.
  expect(toasts()).toEqual([
    expect.stringMatching(/^2 file\(s\) not supported: old\.doc, heron\.png\. Supported formats: \.pdf, /),
    '1 file(s) exceed the 50 MB knowledge base upload limit.',
    'Failed to upload unsaved.txt: This file is not on your disk. Save it there first, then add it.',
    'Failed to upload refused.txt: Invalid file metadata',
    'Successfully uploaded 1 of 4 file(s). 3 file(s) failed.',
  ])
  await expect.element(page.getByRole('alert')).toMatchTextContent('large.txt')
  // The file was made without a media type and its extension is in capitals, yet it must be stored
  // as a PDF. Its size is the 4 bytes of "%PDF".
  expect(controller.uploadFile).toHaveBeenLastCalledWith(base.id, {
    name: 'birds.PDF',
    path: '/home/me/birds.PDF',
    type: 'application/pdf',
    size: 4,
  })
})

test('the place for files stays as large as it is while files are held over it', async () => {
  // On so narrow a page the text in the zone has to wrap, so a text of another length could change
  // the height.
  await page.viewport(280, 700)
  show()
  await card('Herons').getByRole('button', { name: 'Add File' }).click()
  const zone = page.getByRole('button', { name: /files here/ })
  const getHeight = () => zone.element().getBoundingClientRect().height
  const height = getHeight()
  const dataTransfer = new DataTransfer()
  dataTransfer.items.add(new File(['x'], 'a.txt'))
  zone.element().dispatchEvent(new DragEvent('dragover', { bubbles: true, cancelable: true, dataTransfer }))
  // The second height is only worth measuring once the text for dragging is there, so the test
  // waits for it.
  await expect.element(zone).toHaveAccessibleName(/^Drop files here/)
  expect(getHeight()).toBe(height)
})

test('people see how far each file is without asking, and can look at what has become of it', async () => {
  // Four files in different states: one of three chunks done, which shows as 33%, and three
  // failures whose stored errors must turn into words that people understand.
  files = [
    { ...file, status: 'processing', chunk_count: 1, total_chunks: 3 },
    { ...file, id: 2, filename: 'notes.txt', status: 'failed', error: 'local_parser_pdf_password_protected' },
    { ...file, id: 3, filename: 'long.txt', status: 'failed', error: 'knowledge_base_parsed_content_too_large' },
    { ...file, id: 4, filename: 'last.txt', status: 'failed', error: 'SQLITE_FULL: database or disk is full' },
  ]
  show()
  await page.getByRole('button', { name: /^Documents/ }).click()
  await expect.element(page.getByText('1/3 chunks (33%)')).toBeVisible()
  await expect.element(page.getByText('Storage is full')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await page.getByRole('button', { name: 'Pause' }).click()
  // Pause gives way to Resume, and the focus must move along. The Enter that follows proves it: it
  // resumes the file, which goes back to pending and shows as queued.
  await expect.element(page.getByRole('button', { name: 'Resume' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('img', { name: 'Queued' })).toBeVisible()

  // The second one would fail again.
  expect(page.getByRole('button', { name: 'Retry locally' }).elements()).toHaveLength(2)
  await page.getByText('Local parse failed').hover()
  await expect.element(page.getByRole('tooltip')).toMatchTextContent(/Remove the password/)

  // Changes the data behind the page's back. Nothing in the test refreshes the list, so the page
  // has to notice by itself.
  change(file.id, { status: 'done', chunk_count: 3, total_chunks: 3 })
  await page.getByRole('button', { name: '3 chunks' }).click()
  const preview = dialog('File Chunks Preview')
  // Chunks are counted from 0, so the last of three is number 2. Its text has 400 letters x, and
  // the preview must cut it and end in three dots.
  await expect.element(preview.getByText(/^Heron 2\. x+\.\.\.$/)).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
})

test('a long list goes on where it ends, and a file that moves from page to page is there once', async () => {
  // Ids run from 100 down to 76. With pages of 20, the first one ends at 81.txt.
  files = Array.from({ length: 25 }, (_, index) => ({
    ...file,
    id: 100 - index,
    filename: `${100 - index}.txt`,
    status: 'done',
  }))
  show()
  await page.getByRole('button', { name: /^Documents/ }).click()
  await expect.element(page.getByText('100.txt')).toBeVisible()
  // A new file in front moves the others down by one. 81.txt, until now the last of the first
  // page, becomes the first at offset 20 and is delivered a second time.
  files = [{ ...file, id: 101, filename: '101.txt', status: 'done' }, ...files]
  const last = page.getByText('81.txt')
  last.element().scrollIntoView()
  await expect.element(page.getByText('76.txt')).toBeInTheDocument()
  // Both pages contain this file by now, so the list must have dropped one of the two.
  expect(last.elements()).toHaveLength(1)
})

test('whoever deletes files with the keyboard goes on with the next one', async () => {
  // The index serves as id, so the ids are 0, 1 and 2, and the first file also covers an id that
  // is falsy.
  files = ['a.txt', 'b.txt', 'c.txt'].map((filename, id) => ({ ...file, id, filename, status: 'done' }))
  show()
  await page.getByRole('button', { name: /^Documents/ }).click()
  const remove = page.getByRole('listitem').filter({ hasText: 'b.txt' }).getByRole('button', { name: 'Delete' })
  ;(remove.element() as HTMLElement).focus()
  await userEvent.keyboard('{Enter}')
  // The focused button vanishes along with its file. The focus should land on the same button of
  // the file that follows, so that people can go on without searching.
  const next = page.getByRole('listitem').filter({ hasText: 'c.txt' }).getByRole('button', { name: 'Delete' })
  await expect.element(next).toHaveFocus()
})

test('where the database does not run people read that, and nothing is asked of it', async () => {
  // Takes the place of linux and x64 from beforeEach, and must be set before the page is shown and
  // asks for them.
  vi.mocked(platform.getPlatform).mockResolvedValue('win32')
  vi.mocked(platform.getArch).mockResolvedValue('arm64')
  show()
  await expect.element(page.getByText('Platform Not Supported')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Add' })).toBeDisabled()
})

/**
 * Writes the tokens straight into the store. A page that is already shown must react to that, as
 * the next test checks by signing in after show.
 */
const signIn = () => authInfoStore.setState({ accessToken: 'a', refreshToken: 'r' })

test('who is signed in to the hosted service need not choose models, and reads when there are none', async () => {
  // There is still no providerMode, so usesHostedModels has to conclude from the provider in the
  // model's name that this base is hosted.
  bases = [{ ...base, embeddingModel: 'parlane-ai:embed-1' }]
  show()
  await expect.element(page.getByRole('button', { name: 'Log in to ParlaneAI' })).toBeVisible()
  signIn()
  await expect.element(page.getByRole('button', { name: 'Log in to ParlaneAI' })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'Add', exact: true }).click()
  const form = dialog('Create Knowledge Base')
  await form.getByPlaceholder('New knowledge base name').fill('Tides')
  // Switching to custom leaves the form without an embedding model, so Create is disabled.
  // Switching back must make it usable again without any model being picked.
  await form.getByText('Custom').click()
  await expect.element(form.getByRole('button', { name: 'Create' })).toBeDisabled()
  await form.getByText('ParlaneAI', { exact: true }).click()
  expect(await findAccessibilityFaults()).toEqual([])
  await form.getByRole('button', { name: 'Create' }).click()
  await expect.element(card('Tides')).toBeVisible()
  // The models are those of the mocked remote config. It has no rerank model, hence undefined, and
  // this matcher would also accept the key being absent.
  expect(controller.create).toHaveBeenCalledWith({
    name: 'Tides',
    embeddingModel: 'parlane-ai:embed-1',
    rerankModel: undefined,
    visionModel: 'parlane-ai:see-1',
    documentParser: { type: 'local' },
    providerMode: 'parlane-ai',
  })
})

test('files that failed on this machine can be read by the hosted service, but not twice', async () => {
  signIn()
  const failed = { ...file, status: 'failed' as const, error: 'No text' }
  // Only a.pdf, b.pdf and signed-out.pdf can go to the server. sent.pdf has already been there,
  // long.pdf is too large once parsed, and read.pdf was parsed but failed at indexing, so it isn't
  // among the 5 that failed to parse. signed-out.pdf is marked as sent too, but it failed only for
  // want of a sign-in.
  files = [
    { ...failed, filename: 'a.pdf' },
    { ...failed, id: 2, filename: 'b.pdf' },
    { ...failed, id: 3, filename: 'sent.pdf', parser_type: 'parlane-ai', parsed_remotely: 1 },
    { ...failed, id: 4, filename: 'long.pdf', error: 'knowledge_base_parsed_content_too_large' },
    { ...failed, id: 5, filename: 'signed-out.pdf', parsed_remotely: 1, error: 'parser_sign_in_required' },
    { ...failed, id: 6, filename: 'read.pdf', total_chunks: 3, error: 'The model refused its text' },
  ]
  show()
  await page.getByRole('button', { name: /^Documents/ }).click()
  await expect.element(page.getByRole('listitem').last()).toMatchTextContent('read.pdf')
  await expect.element(page.getByRole('listitem').last()).toMatchTextContent('Indexing failed')
  await expect.element(page.getByText('5 file(s) failed to parse')).toBeVisible()
  await page.getByRole('button', { name: 'Use server parsing' }).click()
  const retry = dialog('Retry with Server Parsing')
  await expect.element(retry.getByText('No retry available').first()).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await retry.getByRole('button', { name: 'Retry', exact: true }).first().click()
  await expect.element(retry.getByText('a.pdf')).not.toBeInTheDocument()
  // Set after a.pdf was queued, so the rejection falls on b.pdf, the first of the two that are
  // left. signed-out.pdf must still be tried, which gives one queued and one failed.
  vi.mocked(controller.retryFile).mockRejectedValueOnce(new Error('database is locked'))
  await retry.getByRole('button', { name: 'Retry All (2)' }).click()
  await expect.element(retry).not.toBeInTheDocument()
  expect(toasts()).toEqual([
    'File a.pdf queued for server parsing',
    '1 file(s) queued for server parsing',
    '1 file(s) failed to queue',
  ])
  // The ids 3, 4 and 6 never reach the controller. The second argument asks for parsing on the
  // server.
  expect(vi.mocked(controller.retryFile).mock.calls).toEqual([
    [1, true],
    [2, true],
    [5, true],
  ])
})
