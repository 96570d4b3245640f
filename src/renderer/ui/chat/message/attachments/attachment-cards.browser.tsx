/*
 * Draws attachment cards in a real browser and uses them as people do: by mouse, by keyboard, in
 * narrow windows and from right to left. FileMiniCard is checked for calling the right callback,
 * MessageAttachmentGrid for what it lists, opens and says about an index. Files and links are
 * built by small helpers whose names double as ids, so a test can find a card by its name.
 */
import type { ReactNode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { MessageFile, MessageLink } from '../../../../../shared/session/message'
import { createTestApplication } from '../../../../application/test-application'
import { setRendererApplication } from '../../../../platform/application'
import { platform } from '../../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { FileMiniCard } from './file-mini-card'
import { MessageAttachmentGrid } from './message-attachment-grid'

// The window is set back for each test, because the last ones make it narrower.
beforeEach(async () => {
  await page.viewport(800, 700)
  setRendererApplication(createTestApplication())
})

/**
 * The main element is more than a frame: the layout test finds a mini card as a div directly
 * inside it.
 */
function show(element: ReactNode, appearance: Parameters<typeof showOnPage>[1] = {}) {
  showOnPage(<main>{element}</main>, appearance)
}

/**
 * Far too long for any card here. Only its end, "v2.pdf", tells it from another version.
 */
const longName = `${'Quarterly report with all its tables '.repeat(5)}v2.pdf`
const createFile = (name: string, changes: Partial<MessageFile> = {}): MessageFile => ({
  id: name,
  name,
  fileType: '',
  ...changes,
})
/**
 * The address has 74 characters, more than the 50 that a dialog's title shows.
 */
const createLink = (title: string): MessageLink => ({ id: title, title, url: `https://x.org/${'a'.repeat(60)}` })
const list = (count: number, name: string) => Array.from({ length: count }, (_, index) => `${name} ${index + 1}`)

test('a card opens its text or explains its failure, by mouse and by keyboard, and its other buttons do only their own', async () => {
  const calls: string[] = []
  // Makes a handler that notes its name, so one list holds both which callbacks ran and in what
  // order.
  const call = (name: string) => () => void calls.push(name)
  show(
    // biome-ignore lint/a11y/noStaticElementInteractions: what lies below the cards
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div onClick={call('below')}>
      <FileMiniCard
        name="a.pdf"
        status="completed"
        parserType="local"
        onPreviewClick={call('open')}
        onDelete={call('remove')}
      />
      <FileMiniCard
        name="b.pdf"
        status="error"
        errorMessage="ai_provider_error"
        onErrorClick={call('explain')}
        onPreviewClick={call('open')}
        recoveryAction="retry"
        onRecover={call('retry')}
      />
    </div>,
  )
  await page.getByRole('button', { name: 'a.pdf: Parser: Local', exact: true }).click()
  await page.getByRole('button', { name: 'Remove: a.pdf' }).click()
  await page.getByRole('button', { name: 'b.pdf: Indexing failed' }).click()
  await page.getByRole('button', { name: 'Retry' }).click()
  // No "below" among them: a click on a card or its buttons does not reach the element around it.
  // Splice also empties the list for the keyboard part.
  expect(calls.splice(0)).toEqual(['open', 'remove', 'explain', 'retry'])

  page.getByRole('button', { name: 'Retry' }).element().blur()
  // Tab moves to a button and Enter presses it, twice. Two calls in all mean that each press did
  // one thing and that none went through to the element below.
  await userEvent.keyboard('{Tab}{Enter}{Tab}{Enter}')
  expect(calls).toHaveLength(2)
})

// Files come before links, and four are shown at first: 3 files and 2 links leave room for one
// link. With exactly four there is nothing to unfold, hence no button.
test.each([
  [5, 2, ['file 1', 'file 2', 'file 3', 'file 4'], 'Show all attachments (7)'],
  [3, 2, ['file 1', 'file 2', 'file 3', 'link 1'], 'Show all attachments (5)'],
  [2, 2, ['file 1', 'file 2', 'link 1', 'link 2'], undefined],
])('of %i files and %i links a message shows four until it is asked for all', async (files, links, shown, more) => {
  const all = [...list(files, 'file'), ...list(links, 'link')]
  show(
    <MessageAttachmentGrid
      files={list(files, 'file').map(name => createFile(name))}
      links={list(links, 'link').map(createLink)}
    />,
  )
  // Takes only the name and number from each row, whatever else it says. One digit is enough, as
  // no list here goes beyond nine.
  const labels = () =>
    page
      .getByRole('listitem')
      .elements()
      .map(({ textContent }) => /(?:file|link) \d/.exec(textContent)?.[0])
  await expect.poll(labels).toEqual(shown)
  // The last case ends here, having shown that there is no button at all.
  if (!more) return expect(page.getByRole('button').elements()).toEqual([])
  await page.getByRole('button', { name: more }).click()
  expect(labels()).toEqual(all)
  await page.getByRole('button', { name: 'Collapse attachments' }).click()
  expect(labels()).toEqual(shown)
})

test('the text that was read from a file or link opens from its row, and rows without one are no buttons', async () => {
  // Answers with the key itself, so the text in a dialog proves which blob was read.
  vi.spyOn(platform, 'getStoreBlob').mockImplementation(async key => `The text of ${key}`)
  const link = { ...createLink('A page'), storageKey: 'link:1' }
  show(
    <MessageAttachmentGrid
      files={[createFile('a.pdf', { storageKey: 'file:1' }), createFile('b.pdf')]}
      links={[link]}
    />,
  )
  await page.getByRole('button', { name: 'a.pdf' }).click()
  const dialog = page.getByRole('dialog', { name: 'File Content: a.pdf' })
  await expect.element(dialog.getByText('The text of file:1')).toBeVisible()
  // The first dialog has to be gone before the next row can be clicked.
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()

  await page.getByRole('button', { name: 'A page' }).click()
  // A link's title in the dialog is its address cut after 50 characters, not the name shown in its
  // row.
  const title = `Link Content: ${link.url.slice(0, 50)}...`
  await expect
    .element(page.getByRole('dialog', { name: title, exact: true }).getByText('The text of link:1'))
    .toBeVisible()
  // This file has no storage key, so there is no text to open.
  await expect.element(page.getByRole('button', { name: 'b.pdf' })).not.toBeInTheDocument()
})

/**
 * 40 of 100 chunks are embedded, which is where the 40% below comes from.
 */
const retrieval = {
  ragMode: 'session-retrieval',
  sessionAttachmentTotalChunks: 100,
  sessionAttachmentEmbeddedChunks: 40,
} as const
// Each state is laid over the values above. A finished index tells its own chunk count, a failed
// one how far it came, and a blocked file is unavailable even though its index is ready.
test.each<[Partial<MessageFile>, string]>([
  [
    { sessionAttachmentIndexStatus: 'indexing', sessionAttachmentIndexingStage: 'embedding' },
    'Indexing · 40/100 chunks (40%)',
  ],
  [{ sessionAttachmentIndexStatus: 'ready', sessionAttachmentChunkCount: 100 }, 'Indexed · 100 chunks'],
  [{ sessionAttachmentStatus: 'failed' }, 'Indexing failed · 40/100 chunks'],
  [{ sessionAttachmentAvailability: 'blocked', sessionAttachmentIndexStatus: 'ready' }, 'Unavailable'],
])('a file that is searched tells how far its index is: %o', async (state, status) => {
  show(<MessageAttachmentGrid files={[createFile('a.pdf', { parserType: 'local', ...retrieval, ...state })]} />)
  await expect.element(page.getByText(`PDF · ${status}`, { exact: true })).toBeVisible()
})

// Once wide, light and from left to right, once narrow, dark and from right to left, where cut
// names and mirrored layouts are most likely to go wrong.
test.each([
  [{ colorScheme: 'light' }, 800],
  [{ colorScheme: 'dark', dir: 'rtl' }, 320],
] as const)('cards with long names can be used by everybody (%o, %i wide)', async (appearance, width) => {
  await page.viewport(width, 700)
  const indexing = { ...retrieval, sessionAttachmentIndexStatus: 'indexing' } as const
  show(
    <>
      <FileMiniCard name={longName} status="processing" progressValue={40} onDelete={() => {}} />
      <FileMiniCard name={longName} status="error" onErrorClick={() => {}} onDelete={() => {}} />
      <MessageAttachmentGrid files={[createFile(longName, { storageKey: 'a' }), createFile('تقرير.docx', indexing)]} />
    </>,
    appearance,
  )
  // The end of a name tells one version from the next, and that of a state how far it is.
  const ends = page.getByText('les v2.pdf', { exact: true })
  // Two mini cards and one row of the grid carry the long name. The Arabic file has another ending
  // and is not counted.
  await expect.poll(() => ends.elements().length).toBe(3)
  const progress = page.getByText('(40%)', { exact: true }).element()
  // An end can be in the document and still be pushed out of its card, so its edges are measured
  // against the card's. If no card is found, the values are undefined and the comparison fails as
  // well.
  for (const end of [...ends.elements(), progress]) {
    const card = end.closest('main > div, li')?.getBoundingClientRect()
    const { left, right } = end.getBoundingClientRect()
    expect([card && left >= card.left, card && right <= card.right]).toEqual([true, true])
  }
  expect(await findAccessibilityFaults()).toEqual([])
  // Nothing may stick out so far that the whole page scrolls sideways.
  expect(document.documentElement.scrollWidth).toBeLessThanOrEqual(width)
})
