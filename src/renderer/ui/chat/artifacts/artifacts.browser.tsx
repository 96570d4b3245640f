/*
 * Runs the preview in a real browser, with pages whose own scripts report what they could do. Such
 * a script sits in a frame within a frame, so it posts to parent.parent, and the tests collect
 * these messages in a list. What arrives there is the evidence, as a test cannot look into the
 * frame from outside. The tests cover the walls around the page, the asking before it reaches the
 * web, links within it and opening it elsewhere.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createMessage, type Message } from '../../../../shared/session/message'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { Markdown } from '../../render/markdown/markdown'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { Artifact } from './artifact'
import './artifact-preview'
import './register-artifact-preview'

/** Tells the page of the program what it could do. */
const NOSY_PAGE = `<h1>Hello</h1><script>
  const tell = text => parent.parent.postMessage({ told: text }, '*')
  for (const [name, reach] of [
    ['page', () => parent.parent.document.title],
    ['storage', () => localStorage.length],
    ['cookies', () => document.cookie],
  ])
    try { reach(); tell(name + ' reached') } catch (error) { tell(name + ' refused') }
</script>`

// Set anew before each test, so that no layout hangs on what ran earlier.
beforeEach(() => page.viewport(1000, 700))

test('code of a page is shown at work, and reaches nothing of the program', async () => {
  const told: string[] = []
  addEventListener('message', ({ data }) => {
    // Other messages arrive at this window too, such as the plain text "misses-web" of the
    // preview, and these have no told.
    if (data?.told) told.push(data.told)
  })
  showOnPage(<Markdown>{`\`\`\`html\n${NOSY_PAGE}\n\`\`\``}</Markdown>)
  await page.getByRole('button', { name: 'Preview' }).click()
  // The order is that of the loop in the page. The frame has no origin of its own to share, so
  // each of the three throws.
  await expect.poll(() => told).toEqual(['page refused', 'storage refused', 'cookies refused'])
  expect(await findAccessibilityFaults()).toEqual([])

  await page.getByRole('button', { name: 'Refresh' }).click()
  // Loading anew runs the script a second time: three messages and three more make six.
  await expect.poll(() => told.length).toBe(6)
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

test('a page that others may have had a model write reaches the web only once people let it', async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  // Makes a session of a single user message; what is given as question is laid over it.
  const begin = async (question: Partial<Message>) => {
    const messages = [{ ...createMessage('user', 'Draw it'), ...question }]
    return (await rendererApplication.sessions.createSession({ name: 'Chat', messages })).id
  }
  const told: string[] = []
  addEventListener('message', ({ data }) => {
    if (data?.told) told.push(data.told)
  })
  // In no-cors mode the request succeeds without the server's consent, so a failure here means
  // that it was held back and not merely unreadable.
  const code = `<script>const tell = told => parent.parent.postMessage({ told }, '*')
    fetch('${location.origin}/?pin', { mode: 'no-cors' }).then(() => tell('sent'), () => tell('kept'))</script>`
  const show = async (sessionId: string) => {
    void openDialog('artifact-preview', { htmlCode: code, sessionId })
    await expect.poll(() => told.length).toBeGreaterThan(0)
    // Empties the list while returning it, so the next wait cannot be met by an old message.
    return told.splice(0)
  }
  showOnPage('Chat')
  await expect.element(page.getByText('Chat')).toBeVisible()
  // A question with nothing attached leaves the page open from the start.
  expect(await show(await begin({}))).toEqual(['sent'])
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()

  // The attached file alone makes the difference: the code is the same as before.
  expect(await show(await begin({ files: [{ id: 'f', name: 'a.pdf', fileType: '' }] }))).toEqual(['kept'])
  await page.getByRole('button', { name: 'Let it load from the web' }).click()
  // Letting it load changes the key of the frame, so the code runs again from its start and now
  // gets through. The list was emptied by show, so this one message is the whole of it.
  await expect.poll(() => told).toEqual(['sent'])
  await expect.element(page.getByText('kept from the web')).not.toBeInTheDocument()
})

test('a link to a place in the page leads there', async () => {
  // Listens before the page is shown, as its script clicks the link without waiting for anybody.
  const told = new Promise(resolve => addEventListener('message', ({ data }) => data?.place && resolve(data)))
  const script = `addEventListener('hashchange', () =>
    parent.parent.postMessage({ place: location.hash, mode: document.compatMode }, '*'))
    document.links[0].click()`
  showOnPage(
    <Artifact htmlCode={`<!-- Mine -->\n<!DOCTYPE html><a href="#about">About</a><script>${script}</script>`} />,
  )
  // CSS1Compat is the standards mode: the comment before the doctype must not push the page into
  // quirks mode.
  expect(await told).toEqual({ place: '#about', mode: 'CSS1Compat' })
})

test('a page with an address of its own can be opened outside', async () => {
  // Replaced so that the test opens no window; only the address that was passed on matters.
  const browse = vi.spyOn(platform, 'openLink').mockResolvedValue()
  showOnPage('Chat')
  await expect.element(page.getByText('Chat')).toBeVisible()
  void openDialog('artifact-preview', { htmlCode: '', previewUrl: 'about:blank#page' })
  await page.getByRole('button', { name: 'Open in Browser' }).click()
  expect(browse).toHaveBeenCalledWith('about:blank#page')
  await expect.element(page.getByTitle('Preview')).toHaveAttribute('src', 'about:blank#page')
})
