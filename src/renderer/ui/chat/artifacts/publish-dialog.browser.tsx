/*
 * Drives the publishing dialog from the button down to the request. Only the issuing of keys and
 * the fetch are replaced, so the dialog, the settings and the choice of key and slug are the real
 * ones. Each request is noted in sent and then given to answer, which a test swaps to play another
 * server. The tests then compare what was sent, what people see and what the settings remember.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { NetworkError } from '../../../../shared/errors/errors'
import { createTestApplication } from '../../../application/test-application'
import { issueLoftwellKey } from '../../../models/hosted/account'
import { authInfoStore } from '../../../models/hosted/auth-info'
import { directFetch } from '../../../models/request/direct-fetch'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { openDialog } from '../../render/components/dialogs/dialogs'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import './publish-dialog'
import './register-publish-dialog'

// With spy the module keeps its real functions until an implementation is set in beforeEach, so
// its error classes stay real too.
vi.mock('../../../models/hosted/account', { spy: true })
vi.mock('../../../models/request/direct-fetch', { spy: true })

interface Sent {
  key: string
  body: { html: string; visibility: string; slug?: string }
}
/**
 * Shared by all the tests and emptied before each, so the expected lists hold only a test's own
 * requests.
 */
let sent: Sent[]
let keys: number
/** Answers with a page, or refuses. */
let answer: (request: Sent) => Promise<Response> | Response

const shown = (slug: string, visibility = 'unlisted') =>
  Response.json({ site: { slug, url: `https://pages.example/${slug}`, visibility } })
/**
 * The code in the body tells refusals apart, beyond the status alone.
 */
const refuse = (status: number, code: string) => Response.json({ error: { code } }, { status })

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  await rendererApplication.bootstrap()
  sent = []
  keys = 0
  // The request is noted before it is answered, so the first new page is page-1 and the second
  // page-2. A request that names a slug gets that same slug back.
  answer = ({ body }) => shown(body.slug ?? `page-${sent.length}`, body.visibility)
  // The number counts the keys issued: a key-2 in a request would betray that a second one was
  // asked for.
  vi.mocked(issueLoftwellKey).mockImplementation(async () => ({ lwKey: `key-${++keys}` }))
  vi.mocked(directFetch).mockImplementation(async (_, { headers, body } = {}) => {
    // A slug that is undefined is lost in JSON, so the body of a new page has no such field at
    // all.
    const request = { key: new Headers(headers).get('Authorization') ?? '', body: JSON.parse(String(body)) }
    sent.push(request)
    return answer(request)
  })
  // The middle part of the token carries the email, here with a capital letter, while a test below
  // stores its key under the small one.
  authInfoStore.setState({ accessToken: `a.${btoa('{"email":"Ann@example.com"}')}.b`, refreshToken: 'r' })
  showOnPage(<main />)
  await expect.element(page.getByRole('main')).toBeInTheDocument()
})
afterEach(async () => {
  authInfoStore.setState({ accessToken: null, refreshToken: null })
  vi.restoreAllMocks()
})

/**
 * Without exact the name would also match a longer one that contains it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const open = () => void openDialog('loftwell-publish', { html: '<h1>Kites</h1>', uniqueId: 'kites', sessionId: 's1' })
/**
 * Waits until the dialog has gone, so that a following open meets no remains of it.
 */
async function close() {
  await page.getByRole('button', { name: 'Close' }).last().click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
}

test('a page is published once, and then changed in its place', async () => {
  open()
  await page.getByText('Public', { exact: true }).click()
  expect(await findAccessibilityFaults()).toEqual([])
  // The second click falls while the first is being published and must send nothing: the list
  // below has one request for each opening.
  await page.getByRole('button', { name: 'Publish', exact: true }).dblClick()
  await expect.element(page.getByRole('textbox')).toHaveValue('https://pages.example/page-1')
  await close()
  open()
  // The second opening starts from the visibility the page was published with, not from
  // "unlisted".
  await expect.element(page.getByText('Anyone can find this page')).toBeVisible()
  await press('Publish')
  await expect.element(page.getByRole('textbox')).toHaveValue('https://pages.example/page-1')
  const body = { html: '<h1>Kites</h1>', visibility: 'public' }
  // Both requests bear key-1, so the key was kept, and only the second names page-1, so it
  // replaces instead of adding.
  expect(sent).toEqual([
    { key: 'Bearer key-1', body },
    { key: 'Bearer key-1', body: { ...body, slug: 'page-1' } },
  ])
  const { loftwellSlugs, loftwellSessionPublications } = rendererApplication.settings.getSettings()
  expect(loftwellSlugs).toEqual({ kites: 'page-1' })
  expect(loftwellSessionPublications?.s1?.map(({ slug }) => slug)).toEqual(['page-1'])
  await close()
})

test('a refused key is replaced, and a lost page gives way to a new one', async () => {
  rendererApplication.settings.updateSettings({
    loftwellSlugs: { kites: 'lost' },
    loftwellPublishKey: { email: 'ann@example.com', key: 'old' },
  })
  // Two refusals in turn: the old key first, whatever the page, then with a good key the slug that
  // belongs to somebody else.
  answer = ({ key, body }) => {
    if (key === 'Bearer old') return refuse(401, 'unauthorized')
    return body.slug ? refuse(404, 'slug_not_owned') : shown('new')
  }
  open()
  await press('Publish')
  await expect.element(page.getByRole('alert')).toMatchTextContent('This page can no longer be updated')
  // Each step removes the button that had the focus, so the keyboard alone must be enough to go
  // on.
  await expect.element(page.getByRole('button', { name: 'Try Again' })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('button', { name: 'Publish', exact: true })).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('textbox')).toHaveValue('https://pages.example/new')
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  // The refused key is replaced without asking, and the same slug is tried again. Only after the
  // second refusal do people step in, and the third request names no slug.
  expect(sent.map(({ key, body }) => [key, body.slug])).toEqual([
    ['Bearer old', 'lost'],
    ['Bearer key-1', 'lost'],
    ['Bearer key-1', undefined],
  ])
  await close()
})

test('a lost connection publishes nothing twice, and who signs out leaves nothing behind', async () => {
  answer = () => Promise.reject(new NetworkError('gone', 'https://api.example'))
  open()
  await press('Publish')
  await expect.element(page.getByRole('alert')).toMatchTextContent('gone')
  // The request may have arrived although its answer was lost, so it must not be repeated unasked.
  expect(sent).toHaveLength(1)

  // Signs out while the request is under way: the address is still shown, but nothing of it may be
  // written to the settings.
  answer = () => {
    authInfoStore.setState({ accessToken: null, refreshToken: null })
    return shown('late')
  }
  await press('Try Again')
  await press('Publish')
  await expect.element(page.getByRole('textbox')).toHaveValue('https://pages.example/late')
  expect(rendererApplication.settings.getSettings().loftwellSlugs).toBeUndefined()
  await close()
  open()
  await expect.element(page.getByText('Sign in to your Parlane account to publish')).toBeVisible()
  await close()
})

test('a page that is to be published while the dialog of the last one fades away takes no other page’s place', async () => {
  open()
  await press('Publish')
  await expect.element(page.getByRole('textbox')).toHaveFocus()
  // Not the helper close, as that would wait for the fading to end, and the overlap is what is
  // tested.
  await page.getByRole('button', { name: 'Close' }).last().click()
  void openDialog('loftwell-publish', { html: '<h1>Tides</h1>', uniqueId: 'tides', sessionId: 's2' })
  await press('Publish')
  await expect.element(page.getByRole('textbox')).toHaveValue('https://pages.example/page-2')
  // Had the second dialog inherited the state of the first, it would have sent page-1 and
  // overwritten the kites.
  expect(sent.map(({ body }) => body.slug)).toEqual([undefined, undefined])
  await close()
})
