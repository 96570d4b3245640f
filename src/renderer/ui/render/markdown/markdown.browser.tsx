/*
 * Draws Markdown on a real page in a browser and checks what people see, click and copy there:
 * code, links, pictures, diagrams, formulas and replies that still grow. Spies stand in for the
 * calls of the platform that a test needs, and small helpers build code blocks, wrap a text in the
 * state of its folds and query the page. Much of what is drawn arrives later, so most checks poll
 * until it is there. The store of the interface is shared between tests, and those that read it
 * for something new empty it first.
 */
import type { ReactNode } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createMessage } from '../../../../shared/session/message'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { registerSharedDialogs } from '../components/dialogs/register-shared-dialogs'
import { downloadPicture } from '../picture-viewer/download-picture'
import { findAccessibilityFaults, showOnPage } from '../theme/test-page'
import { BlockCodeCollapsedStateProvider } from './code/collapsed-state'
import { showDrawing } from './diagrams/drawings'
import { Markdown } from './markdown'
import { MAX_OBSERVED_STREAM_KEYS, markStreamObserved } from './streaming-segments'

const fence = '```'
/**
 * Lines count from 0, so code(3) holds a0, a1 and a2 between its fences.
 */
const code = (lines: number, language = 'ts') =>
  `${fence}${language}\n${Array.from({ length: lines }, (_, line) => `const a${line} = 1 < 2`).join('\n')}\n${fence}`

/**
 * Remembers which blocks are folded. It has to stay on the page while the text inside it goes, or
 * the memory would go with it.
 */
const withFolds = (children: ReactNode, defaultCollapsed = false) => (
  <BlockCodeCollapsedStateProvider defaultCollapsed={defaultCollapsed}>{children}</BlockCodeCollapsedStateProvider>
)
const find = (selector: string) => document.querySelector(selector)
const findAll = (selector: string) => [...document.querySelectorAll(selector)]

registerSharedDialogs()

test('code gets its colours, and its text stays what it was', async () => {
  showOnPage(withFolds(<Markdown uniqueId="a">{code(50)}</Markdown>))
  // Colours come after the text. More than 50 coloured pieces in 50 lines means that they are
  // there in earnest, and only then is it worth checking that the last line, a49, kept its text.
  await expect.poll(() => findAll('.line span[style]').length, { timeout: 10_000 }).toBeGreaterThan(50)
  expect(findAll('.line')[49]?.textContent).toBe('const a49 = 1 < 2')
})

test('a code block is copied whole', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  const onCodeCopy = vi.fn()
  const onParentClick = vi.fn()
  showOnPage(
    // biome-ignore lint/a11y/noStaticElementInteractions: stands for a row that can be clicked
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div onClick={onParentClick}>
      <Markdown onCodeCopy={onCodeCopy}>{`${fence}sh\necho $1\n\n  ls\n${fence}`}</Markdown>
    </div>,
  )
  await userEvent.click(page.getByRole('button', { name: 'copy' }))
  await expect.poll(() => onCodeCopy.mock.calls.length).toBe(1)
  // The empty line, the indentation and the line break at the end all have to survive, and $1 must
  // not be taken for a formula or a placeholder.
  expect(writeText).toHaveBeenCalledWith('echo $1\n\n  ls\n')
  // A click on the button must not count as a click on the row around it.
  expect(onParentClick).not.toHaveBeenCalled()
})

test('of code that is too long to be shown as such, all is copied, also what has come since', async () => {
  const writeText = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  // This makes 408,899 characters, so the first draw, cut at 300,000, ends in the midst of the
  // code with no closing fence. The second draw brings the rest.
  const text = code(20_000)
  const { draw } = showOnPage(<Markdown generating>{text.slice(0, 300_000)}</Markdown>)
  await expect.element(page.getByRole('button', { name: 'copy' })).toBeInTheDocument()
  draw(<Markdown>{text}</Markdown>)
  await expect.poll(() => find('.markdown')?.textContent?.includes('const a19999 =')).toBe(true)
  await userEvent.click(page.getByRole('button', { name: 'copy' }))
  // Both fences and the line break after "ts" are taken off, nine characters in all. The line
  // break before the closing fence is not, as it belongs to the code: 408,890 characters are
  // copied.
  await expect.poll(() => writeText.mock.lastCall?.[0].length).toBe(text.length - '```ts\n```'.length)
})

test('long code folds, each block for itself, and stays so when its row is drawn again', async () => {
  // Six lines are too few to fold and seven are enough, so two buttons appear for three blocks.
  // The two blocks of seven are equal in text, so the text alone can't tell which of them was
  // opened.
  const text = <Markdown uniqueId="m">{[code(6, 'c++'), code(7), code(7)].join('\n\n')}</Markdown>
  const { draw } = showOnPage(withFolds(text, true))
  await expect.element(page.getByRole('button', { name: 'Expand' })).toHaveLength(2)
  await expect.element(page.getByText('C', { exact: true })).toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Expand' }).first())
  draw(withFolds(null, true))
  // The blocks have to be gone before they are drawn again, or the next draw would only update
  // them and prove nothing about what is remembered.
  await expect.poll(() => findAll('.code-block').length).toBe(0)
  draw(withFolds(text, true))
  await expect
    .poll(() => findAll('.code-block').map(block => block.hasAttribute('data-collapsed')))
    .toEqual([false, false, true])
})

test('the cut edge of folded code fades while there is more below', async () => {
  showOnPage(withFolds(<Markdown uniqueId="m">{[code(7), code(20)].join('\n\n')}</Markdown>, true))
  await expect.poll(() => findAll('.code-lines').length).toBe(2)
  // The fade is an ::after box. Its height computes to auto where no such box is made, and to 56px
  // where the fade lies over the edge.
  const edges = () => findAll('.code-lines').map(lines => getComputedStyle(lines, '::after').height)
  // Seven lines fit into the folded height, so nothing is hidden and nothing fades; of twenty
  // lines a part is hidden.
  await expect.poll(edges).toEqual(['auto', '56px'])
  await expect.poll(() => findAll('.line span[style]').length).toBeGreaterThan(20) // lines that get their colours are new
  // Farther than the block reaches, so the browser stops at its end, where nothing more lies
  // below.
  findAll('.code-lines')[1]?.scrollTo({ top: 1000 })
  await expect.poll(edges).toEqual(['auto', 'auto'])
})

test('seven lines are as high as folded code, so a block that grows does not jump', async () => {
  const { draw } = showOnPage(withFolds(<Markdown uniqueId="m">{code(7)}</Markdown>))
  const height = () => find('.code-lines')?.getBoundingClientRect().height
  // A precision of 0 allows less than half a pixel of difference.
  await expect.poll(height).toBeCloseTo(160, 0)
  // Now eight lines, folded from the start. The other uniqueId keeps this block apart from the one
  // drawn before.
  draw(withFolds(<Markdown uniqueId="n">{code(8)}</Markdown>, true))
  await expect.poll(height).toBeCloseTo(160, 0)
})

test('what is finished stays in place while a reply grows and when it ends', async () => {
  const text = `# Title\n\n- one\n- two\n\n${code(3)}\n\nThe **end** of it`
  const show = (length: number, generating = true) =>
    withFolds(
      <Markdown uniqueId="growing" generating={generating}>
        {text.slice(0, length)}
      </Markdown>,
    )
  // Stops after "Th", so that title, list and code are finished and only the last paragraph still
  // grows.
  const { draw } = showOnPage(show(text.indexOf('The') + 2))
  await expect.element(page.getByText('Th')).toBeVisible()
  const elements = findAll('h1, li, .code-block')
  draw(show(text.length))
  await expect.poll(() => findAll('[data-streaming-fade-key]').length).toBeGreaterThan(1)
  draw(show(text.length, false))
  // Once the reply has ended, the pieces that fade in are taken away, which is why the paragraph
  // can be compared as plain HTML below.
  await expect.poll(() => findAll('[data-streaming-fade-key]').length).toBe(0)
  expect(findAll('h1, li, .code-block')).toEqual(elements)
  expect(findAll('p').at(-1)?.innerHTML).toBe('The <strong>end</strong> of it')
})

test('a growing reply that is scrolled out of view and back does not fade in again', async () => {
  const show = (text: string) => (
    <Markdown uniqueId="seen" generating>
      {text}
    </Markdown>
  )
  // The pieces that fade in now, by their text.
  const fading = () => findAll('[data-streaming-fade-key]').map(element => element.textContent)
  const { draw } = showOnPage(show('Some text'))
  await expect.poll(fading).toEqual(['Some text'])
  draw(null)
  await expect.poll(() => find('.markdown')).toBeNull()
  draw(show('Some text'))
  await expect.element(page.getByText('Some text')).toBeVisible()
  expect(fading()).toEqual([])
  // Only what is new fades, as the rest was seen before under the same uniqueId.
  draw(show('Some text grows'))
  await expect.poll(fading).toEqual([' grows'])

  // What was seen is remembered for a limited number of texts. As many other keys push "seen" out
  // of that memory, so the same text fades in once more when it is drawn anew.
  for (let key = 0; key < MAX_OBSERVED_STREAM_KEYS; key++) markStreamObserved(`other ${key}`)
  draw(null)
  await expect.poll(() => find('.markdown')).toBeNull()
  draw(show('Some text'))
  await expect.poll(fading).toEqual(['Some text'])
})

test('a text as long as a library is there at once, and is drawn where people come near', async () => {
  // With 20 sentences of 22 characters, a chapter has about 470, and 5000 of them make well over
  // two million.
  const chapter = (number: number) => `## Chapter ${number}\n\n${'Many **plain** words. '.repeat(20)}[next][more]\n\n`
  const text = `${Array.from({ length: 5000 }, (_, number) => chapter(number)).join('')}[more]: https://example.com`
  showOnPage(withFolds(<Markdown uniqueId="library">{text}</Markdown>))
  await expect.element(page.getByRole('heading', { name: 'Chapter 4999' })).toBeInTheDocument()
  // Of 5000 headings fewer than 1000 are made.
  expect(findAll('h2').length).toBeLessThan(1000)
  // A chapter that is not drawn yet stands there as its source, with the ## still in front, so no
  // text is missing from the page.
  expect(find('.markdown')?.textContent).toContain('## Chapter 2500')
  // The address behind [more] stands at the very end of the text, yet the first chapter's link has
  // it. Sections that are drawn apart still have to know the definitions of the whole text.
  expect(find('a')?.getAttribute('href')).toBe('https://example.com')

  // Coming near is what gets a section drawn, so scrolling to its source has to turn that into a
  // real heading.
  findAll('.markdown-section')
    .find(section => section.textContent?.includes('Chapter 2500'))
    ?.scrollIntoView()
  await expect.element(page.getByRole('heading', { name: 'Chapter 2500' })).toBeInTheDocument()
})

test('in a long text, too, each code block folds for itself', async () => {
  // 1500 times 19 characters are 28,500, enough for the text to be cut into sections. The two
  // equal blocks then lie in different ones, and opening the first must leave the second folded.
  const words = 'Many plain words.\n\n'.repeat(1500)
  showOnPage(withFolds(<Markdown uniqueId="long">{`${code(9)}\n\n${words}${code(9)}`}</Markdown>, true))
  await userEvent.click(page.getByRole('button', { name: 'Expand' }).first())
  expect(findAll('.markdown-section').length).toBeGreaterThan(1)
  await expect
    .poll(() => findAll('.code-block').map(block => block.hasAttribute('data-collapsed')))
    .toEqual([false, true])
})

test('nothing in a text can act by itself', async () => {
  showOnPage(
    <Markdown>
      {[
        '<img src=x onerror=alert(1)> <b>bold</b>',
        '[run](javascript:alert(1)) [file](sandbox:/mnt/data/a%2Fb.txt) [web](https://example.com/a%2Fb)',
        '![pixel](data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7) ![run](javascript:alert(1))',
        '$\\href{javascript:alert(1)}{x}$',
      ].join('\n\n')}
    </Markdown>,
  )
  // HTML in a text is shown letter by letter and makes no elements.
  await expect.element(page.getByText('<img src=x onerror=alert(1)> <b>bold</b>')).toBeVisible()
  // The link with javascript: keeps its anchor but loses its address, the file is no anchor at
  // all, and the formula adds none. The %2F of the web address must stay, as a slash would lead to
  // another page.
  expect(findAll('.markdown a').map(link => link.getAttribute('href'))).toEqual([null, 'https://example.com/a%2Fb'])
  // The picture with javascript: stays without a src, for which the second entry stands.
  expect(findAll('.markdown img').map(image => image.getAttribute('src')?.slice(0, 15))).toEqual([
    'data:image/gif;',
    undefined,
  ])
})

test('a link to a file that a model has made saves the file, wherever it says that it lies', async () => {
  const keep = vi.spyOn(platform, 'sandboxPersistArtifact')
  // The first place fails and the second works, so both have to be tried before anything is
  // exported.
  keep.mockResolvedValueOnce({ success: false, error: 'File not found' })
  keep.mockResolvedValueOnce({ success: true, artifactPath: '/kept/a.csv' })
  const save = vi.spyOn(platform, 'sandboxExportFile').mockResolvedValue({ success: false, error: 'Disk full' })
  showOnPage(<Markdown sessionId="s1">{'[The table](sandbox:/mnt/data/out/a.csv)'}</Markdown>)
  const link = page.getByRole('button', { name: 'The table' })
  await link.click()
  await expect.element(page.getByText('(Disk full)')).toBeVisible()
  // The folder /mnt/data/ is cut off, then the bare name is tried.
  expect(keep.mock.calls.map(([{ sandboxPath }]) => sandboxPath)).toEqual(['out/a.csv', 'a.csv'])
  expect(save).toHaveBeenCalledExactlyOnceWith({ sandboxPath: '/kept/a.csv', suggestedName: 'a.csv' })

  // The failed export left the link usable, so it can be clicked again. Now no place works, and
  // the link gives up.
  keep.mockResolvedValue({ success: false, error: 'File not found' })
  await link.click()
  await expect.element(page.getByText('(File no longer available)')).toBeVisible()
})

test('what names a file is neither a dead link nor a broken picture', async () => {
  const keep = vi.spyOn(platform, 'sandboxPersistArtifact').mockResolvedValue({ success: false, error: 'None' })
  showOnPage(
    <Markdown sessionId="s1">
      {'[cart.ts](src/cart.ts) [mail](mailto:a@b.example) ![The chart](out/chart.png)'}
    </Markdown>,
  )
  // A file that isn't found is drawn as plain text with its path as title, while the mail address
  // next to it stays a link.
  await expect.element(page.getByText('cart.ts')).toHaveAttribute('title', 'src/cart.ts')
  expect(findAll('.markdown a').map(link => link.textContent)).toEqual(['mail'])
  expect(findAll('.markdown img')).toEqual([])
  await page.getByRole('button', { name: 'The chart' }).click()
  // The picture has become a button that saves the file. Its path starts with no phantom folder,
  // so it is asked for whole.
  expect(keep).toHaveBeenCalledWith({ sandboxPath: 'out/chart.png', sessionId: 's1' })
})

test('a file of the chat opens with a click, and its pictures are there', async () => {
  // Before the platform is asked for a named file, the chat is looked up for its working folders.
  // This stub finds no chat, which leaves the folders undefined.
  setRendererApplication({ sessionQueryBridge: { getSession: async () => null } } as never)
  vi.spyOn(platform, 'sandboxFindNamedFile').mockResolvedValue({ place: '/project/src/tides.md' })
  const open = vi.spyOn(platform, 'sandboxOpenNamedFile').mockResolvedValue({ success: true })
  const bytes = new TextEncoder().encode('<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>')
  // Both pictures get the same bytes of an SVG. Under the name tide.svg they load, but taken for a
  // PNG they can't be decoded, so tide.png is left as its text.
  vi.spyOn(platform, 'sandboxReadNamedFile').mockResolvedValue({ success: true, bytes })
  showOnPage(
    <Markdown sessionId="s2">{'[tides.md](src/tides.md:12) ![The chart](tide.svg) ![Damaged](tide.png)'}</Markdown>,
  )
  await page.getByRole('button', { name: 'tides.md' }).click()
  // The line number :12 is cut off before the file is looked for.
  expect(open).toHaveBeenCalledWith({ paths: ['src/tides.md'], sessionId: 's2' })
  await expect.element(page.getByRole('button', { name: 'The chart' })).toBeVisible()
  await expect.element(page.getByText('Damaged')).toBeVisible()
})

test('people see the whole of a long address before a click opens it, unless they have named it', async () => {
  const browse = vi.spyOn(platform, 'openLink').mockResolvedValue()
  // With 60 times "x/" both addresses have about 150 characters, more than the 100 from which a
  // click may have to ask first.
  const [strange, own] = ['strange', 'own'].map(name => `https://${name}.example/${'x/'.repeat(60)}?pin=4711`)
  const question = { ...createMessage('user', `Read ${own}`), files: [{ id: 'f', name: 'a.pdf', fileType: '' }] }
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  // The chat has to exist with this message in it, as the address that the user wrote there is
  // what lets it open without a question.
  const { id } = await rendererApplication.sessions.createSession({ name: 'Chat', messages: [question] })
  showOnPage(<Markdown sessionId={id}>{`[Mine](${own}) [More](${strange})`}</Markdown>)
  await page.getByRole('link', { name: 'Mine' }).click()
  await expect.poll(() => browse.mock.calls).toEqual([[own]])
  await page.getByRole('link', { name: 'More' }).click()
  await expect.element(page.getByRole('dialog')).toMatchTextContent(strange ?? '')
  // Still only the first address: while the question stands, nothing has been opened.
  expect(browse).toHaveBeenCalledTimes(1)
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  await expect.poll(() => browse.mock.lastCall).toEqual([strange])
  // Gives openLink back, as the test of diagrams below spies on it too and counts its calls.
  browse.mockRestore()
})

test('a footnote leads to its note in the same text', async () => {
  const text = 'See[^1].\n\n[^1]: The note'
  // The same text twice, so both have a note 1, and a link that looked through the whole page
  // could find the wrong one.
  showOnPage([1, 2].map(key => <Markdown key={key}>{text}</Markdown>))
  const scrolled = vi.spyOn(Element.prototype, 'scrollIntoView').mockReturnValue()
  await userEvent.click(page.getByRole('link', { name: '[1]', exact: true }).nth(1))
  // The spy notes on which element it was called, and that has to lie in the second text, where
  // the click was.
  expect(findAll('.markdown')[1]?.contains(scrolled.mock.contexts.at(-1) as Element)).toBe(true)
  // The address of the page must stay as it was, though the link is one to a place within it.
  expect(location.hash).toBe('')
})

test('a diagram stands in place of its code, and a faulty one says what is wrong', async () => {
  const browse = vi.spyOn(platform, 'openLink').mockResolvedValue()
  // The label holds HTML and the node a link, to see that the first makes no element and that the
  // second goes through the platform.
  const source = 'flowchart LR\n  A[Sea] --> B["<img src=x onerror=alert(1)>"]\n  click A "https://example.com"'
  showOnPage(
    <Markdown>{`${fence}mermaid\n${source}\n${fence}\n\n${fence}mermaid\nflowchart LR\n  A[Sea\n${fence}`}</Markdown>,
  )
  await page.getByText('Sea', { exact: true }).click()
  expect(browse).toHaveBeenCalledExactlyOnceWith('https://example.com')
  // The second diagram never closes its bracket, so it shows the error with its line, and its code
  // stays readable below.
  await expect.element(page.getByText(/line 2.*Expected/s)).toBeVisible()
  await expect.element(page.getByText('A[Sea', { exact: false }).last()).toBeVisible()
  // The drawing lies in a shadow root, where a query on the document does not reach.
  const drawing = document.querySelector('.diagram-drawing')?.shadowRoot
  expect(['svg', 'img'].map(name => drawing?.querySelectorAll(name).length)).toEqual([1, 0])

  await userEvent.click(page.getByRole('button', { name: 'View Image' }))
  await expect.poll(() => uiStore.getState().pictureShow?.picture).toMatchObject({ url: /^data:image\/png/ })
})

test('a drawing that can not be shown in large says so', async () => {
  // Toasts of earlier tests would otherwise be in the list that is compared.
  uiStore.setState({ toasts: [] })
  // The group uses itself, a circle that can't be drawn.
  await showDrawing('<svg><g id="a"><use href="#a"/></g></svg>')
  expect(uiStore.getState().toasts.map(({ content }) => content)).toEqual(['Preview not available'])
})

// The last entry is the natural size of the image, or undefined where none may appear. A drawing
// of 30000 by 10000 comes out as 1200 by 400, smaller but in the same proportion.
test.each([
  ['svg', '<svg viewBox="0 0 40 20"><rect width="40" height="20"/></svg>', [300, 150]],
  ['xml', '<svg xmlns="http://www.w3.org/2000/svg" width="50" height="30"/>', [50, 30]],
  ['svg', '<svg viewBox="0 0 30000 10000"><rect width="9" height="9"/></svg>', [1200, 400]],
  ['xml', '<note>no drawing</note>', undefined],
  ['svg', '<svg><g id="a"><use href="#a"/></g></svg>', undefined],
])('code in %s shows what it draws: %s', async (language, drawing, size) => {
  showOnPage(<Markdown>{`${fence}${language}\n${drawing}\n${fence}\n\nend`}</Markdown>)
  await expect.element(page.getByText('end')).toBeVisible()
  const image = () => document.querySelector<HTMLImageElement>('.svg-preview img')
  // Without this wait, a missing image could just mean that the drawing is not ready yet.
  await expect.poll(() => find('.drawing-placeholder')).toBeNull()
  await expect.poll(() => image() && [image()?.naturalWidth, image()?.naturalHeight]).toEqual(size ?? null)
})

test('whoever saves a drawing gets its code, not the picture of it', async () => {
  const saved = vi.spyOn(platform.exporter, 'exportImageFile').mockResolvedValue()
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"/>'
  const address = `data:image/svg+xml,${encodeURIComponent(drawing)}`
  showOnPage(<Markdown>{`![Inline](${address})\n\n${fence}svg\n${drawing}\n${fence}`}</Markdown>)
  for (const name of ['Inline', 'View Image']) {
    await expect.element(page.getByRole('button', { name }).getByRole('img')).toHaveAttribute('src')
    // Emptied in each round, or the wait below would be content with the picture of the round
    // before.
    uiStore.setState({ pictureShow: null })
    await page.getByRole('button', { name }).click()
    await expect.poll(() => uiStore.getState().pictureShow).not.toBeNull()
    await downloadPicture(uiStore.getState().pictureShow!.picture)
    const [file, data = ''] = saved.mock.lastCall ?? []
    expect(file).toMatch(/^svg_/)
    // The saved data is an address itself, so fetching it gives the code back. It is trimmed
    // because a code block ends with a line break.
    expect((await (await fetch(data)).text()).trim()).toBe(drawing)
  }
})

test('a picture in a text is shown in large, among the others', async () => {
  const pixel = 'data:image/gif;base64,R0lGODlhAQABAAAAACwAAAAAAQABAAA='
  const drawing = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"/>')}`
  showOnPage(<Markdown>{`[![One](${pixel})](https://a.example)\n\n![Two](${drawing})`}</Markdown>)
  // The drawing gets its src later than the text, and before that there is nothing to show in
  // large.
  await expect.element(page.getByAltText('Two')).toHaveAttribute('src')
  await page.getByRole('button', { name: 'Two' }).click()
  await expect.poll(() => uiStore.getState().pictureShow?.gallery).toHaveLength(2)
  // The drawing is shown as a PNG, while the GIF keeps its own address. The empty object asks only
  // that a second picture is there.
  expect(uiStore.getState().pictureShow).toMatchObject({
    picture: { url: expect.stringMatching(/^data:image\/png/) },
    gallery: [{ url: pixel }, {}],
  })
})

test('formulas are typeset when they are complete, money never', async () => {
  const source = 'It costs $5.\n\nSo \\(a+b\\) and \\[c\\]\n\n$$\nd\n+ e'
  const { draw } = showOnPage(<Markdown generating>{source}</Markdown>)
  // The two closed formulas, of which only \[c\] stands on a line of its own. The one after $$ is
  // still open and shows its source until the closing $$ arrives.
  await expect.poll(() => findAll('.katex').length).toBe(2)
  expect(findAll('.katex-display').length).toBe(1)
  expect(find('.math-source')?.textContent).toBe('d\n+ e')
  expect(find('p')?.textContent).toBe('It costs $5.')
  draw(<Markdown>{`${source}\n$$`}</Markdown>)
  await expect.poll(() => findAll('.katex-display').length).toBe(2)
  // Switched off, the formulas that were typeset a moment ago have to go as well.
  draw(<Markdown enableLaTeXRendering={false}>{source}</Markdown>)
  await expect.poll(() => findAll('.katex').length).toBe(0)
})

test.each(['light', 'dark'] as const)('everybody can read it, %s', async colorScheme => {
  // One text with a piece of nearly each kind, among them code of eight lines that is folded and
  // so shows its button.
  const text = [
    '# Title\n\n> A quote with `code` and [a link](https://example.com)\n\n- [x] done\n- [ ] open',
    '| a | b |\n|---|---|\n| 1 | 2 |',
    `${code(8)}\n\n${fence}html\n<!-- note --><a href="x">b</a>\n${fence}`,
    'A note[^1], $x$ and <b>.\n\n[^1]: The note',
  ].join('\n\n')
  showOnPage(withFolds(<Markdown uniqueId="read">{text}</Markdown>, true), { colorScheme })
  // The colours of the code have to be there first, or the check would judge the text before it
  // has them.
  await expect
    .poll(() => findAll('.code-block').every(block => block.querySelector('.line span')), { timeout: 10_000 })
    .toBe(true)
  expect(await findAccessibilityFaults()).toEqual([])
})
