/*
 * Drives the settings page of a provider in a real browser, from the clicks and keys of a user to
 * the stored settings. Each test starts through `show`, which builds an application with given
 * settings, replaces the model by a stub and mounts the page under a router of its own. What
 * people see is then checked through locators, and what was stored through `read`. Stubs and
 * registry entries have to be in place before `show`, since the page is drawn there.
 */
import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { setRuntimeRegistry } from '../../../../shared/models/registry/model-registry'
import type { ProviderModelInfo } from '../../../../shared/providers/provider-records'
import type { Settings } from '../../../../shared/settings/settings'
import { createTestApplication } from '../../../application/test-application'
import { currentModelFactory } from '../../../models/dependencies/create-model'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { ProviderSettings } from './provider-settings'

const mine = { id: 'mine', name: 'Mine', type: 'openai' as const, isCustom: true as const }

/** `ask` is what becomes of a question to a model. */
async function show(providerId: string, settings: Partial<Settings> = {}, ask = async (_question: string) => {}) {
  // Must come before the page is mounted, which reads its settings from this application. Each
  // call makes a new one, so settings do not carry over between tests.
  setRendererApplication(createTestApplication({ settings: { __version: 6, ...settings } }))
  await rendererApplication.bootstrap()
  // Hands over only the last message, turned into JSON because content may be text or a structure.
  // A test can thus search it with `includes`, and an `ask` that throws acts as a failed request.
  const chat = async (messages: { content: unknown }[]) => ask(JSON.stringify(messages.at(-1)?.content))
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({ chat } as never)
  // The root route is the only one and draws the page whatever the path, so the page stays visible
  // even after it navigates elsewhere.
  const router = createRouter({
    routeTree: createRootRoute({ component: () => <ProviderSettings providerId={providerId} /> }),
    history: createMemoryHistory(),
  })
  showOnPage(<RouterProvider router={router} />)
  return { router }
}

/**
 * Gives the stored record, not what the page shows; it is undefined while nothing has been stored
 * for the provider.
 */
const read = (provider: string) => rendererApplication.settings.getSettings().providers?.[provider]
/**
 * Locators are resolved when they are used, so one constant serves whichever dialog is open at the
 * time.
 */
const dialog = page.getByRole('dialog')
const click = (name: string) => page.getByRole('button', { name, exact: true }).click()

test('a model is added, edited and deleted, and what its record said beside that stays', async () => {
  // `labels` and `apiStyle` are not touched by the steps below and have to survive the edit.
  const known: ProviderModelInfo = {
    modelId: 'seer',
    nickname: 'Seer',
    labels: ['new'],
    apiStyle: 'anthropic',
    contextWindow: 8000,
  }
  await show('mine', { customProviders: [mine], providers: { mine: { models: [known] } } })
  await click('Edit: Seer')
  // The id is fixed while editing because the changed record is matched to its list entry by that
  // id.
  await expect.element(dialog.getByRole('textbox', { name: 'Model ID' })).toBeDisabled()
  expect(await findAccessibilityFaults()).toEqual([])
  await dialog.getByRole('textbox', { name: 'Nickname' }).fill('')
  await dialog.getByRole('textbox', { name: 'Context Window' }).fill('')
  await dialog.getByText('Vision').click()
  await click('Save')
  // The trip through JSON drops keys whose value is undefined, so a cleared nickname or window
  // counts as gone whether its key is still there or not.
  await expect
    .poll(() => JSON.parse(JSON.stringify(read('mine')?.models)))
    .toEqual([{ modelId: 'seer', type: 'chat', labels: ['new'], apiStyle: 'anthropic', capabilities: ['vision'] }])

  // `seer` is already in the list and leads only to the message. The second id is added without
  // its spaces. The dialog closes in both cases.
  for (const id of ['seer', ' fresh ']) {
    await click('New')
    await dialog.getByRole('textbox', { name: 'Model ID' }).fill(id)
    await click('Save')
    await expect.element(dialog).not.toBeInTheDocument()
  }
  expect(uiStore.getState().toasts.map(({ content }) => content)).toContain('already existed')
  // The lower case shows that the cleared nickname has given way to the id. A single click is
  // enough to delete, so the second must not take `fresh` along when that moves up.
  await page.getByRole('button', { name: 'Delete: seer' }).dblClick()
  expect(read('mine')?.models?.map(({ modelId }) => modelId)).toEqual(['fresh'])
})

test('a window that people have set stays, whatever the catalogue says and whatever else they change', async () => {
  const entry = { name: 'Seer', type: 'chat' as const, capabilities: [], maxOutput: 9 }
  // The catalogue says 900,000 where the user has set 50,000, so each assertion below can tell
  // which of the two won.
  setRuntimeRegistry({ openai: { seer: { ...entry, modelId: 'seer', contextWindow: 900_000 } } })
  // The registry is shared by the module and would otherwise reach into later tests.
  onTestFinished(() => setRuntimeRegistry(undefined))
  const models = [{ modelId: 'seer', contextWindow: 50_000 }, { modelId: 'other' }]
  await show('openai', { providers: { openai: { models } } })
  await expect.element(page.getByRole('img', { name: 'Context Window: 50K tokens' })).toBeVisible()
  await click('Delete: other')
  // Deleting one model must write the other back as it was, without the name, type or sizes that
  // the catalogue adds for display.
  expect(read('openai')?.models).toEqual(models.slice(0, 1))
  await click('Edit: Seer')
  // The dialog starts from the listed model with the user's own record laid over it, so 50,000
  // wins here too.
  await expect.element(dialog.getByRole('textbox', { name: 'Context Window' })).toHaveValue('50,000')
})

test('a model of which only the catalogue knows the sizes is edited with these', async () => {
  const sonar = { modelId: 'sonar-pro', name: 'Sonar Pro', type: 'chat' as const, capabilities: [], maxOutput: 9 }
  setRuntimeRegistry({ perplexity: { 'sonar-pro': { ...sonar, contextWindow: 200_000 } } })
  onTestFinished(() => setRuntimeRegistry(undefined))
  // Nothing is stored, so there is no record to lay over the listed model and the values of the
  // catalogue come through.
  await show('perplexity')
  await click('Edit: Sonar Pro')
  await expect.element(dialog.getByRole('textbox', { name: 'Nickname' })).toHaveValue('Sonar Pro')
  await expect.element(dialog.getByRole('textbox', { name: 'Context Window' })).toHaveValue('200,000')
})

test('after a reset people can choose again among the models that the provider begins with', async () => {
  // With the network cut off, the candidates can only come from what the program already has.
  vi.stubGlobal('fetch', () => Promise.reject(new Error('No network')))
  onTestFinished(() => void vi.unstubAllGlobals())
  await show('bedrock', { providers: { bedrock: { models: [{ modelId: 'mine' }] } } })
  // Until then the stored list holds just `mine`; the reset drops it before the candidates are
  // asked for.
  await click('Reset')
  await click('Fetch')
  await expect.element(dialog.getByText('Amazon Nova Pro (US)')).toBeVisible()
})

test('a check tells what a model can do, and its list remembers it', async () => {
  // The embedding model answers no chat question and has to be missing from the choice.
  const models = [{ modelId: 'seer' }, { modelId: 'vectors', type: 'embedding' as const }]
  const asked: string[] = []
  await show('mine', { customProviders: [mine], providers: { mine: { apiKey: 'k', models } } }, async question => {
    asked.push(question)
    // Only the tool request mentions the weather, so the text and vision requests succeed and this
    // one fails.
    if (question.includes('weather')) throw Object.assign(new Error('Refused'), { responseBody: 'No tools here' })
  })
  await click('Check')
  await expect.element(dialog.getByRole('button', { name: 'vectors' })).not.toBeInTheDocument()
  await dialog.getByRole('button', { name: 'seer' }).click()
  await expect.element(page.getByText('Connection successful!')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'This model does not support tool use' })).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await click('Confirm')
  // The list button that was clicked no longer exists, so the focus has to come back to the one
  // that began the check.
  await expect.element(page.getByRole('button', { name: 'Check' })).toHaveFocus()
  // Vision was shown to work and is added; the refused tool request adds nothing.
  expect(read('mine')?.models?.[0]?.capabilities).toEqual(['vision'])
  // One question each for text, vision and tools.
  expect(asked).toHaveLength(3)
})

test('a check that fails quotes the service and changes nothing', async () => {
  // This fails from the first question on, so the text request itself ends in an error.
  await show('openai', { providers: { openai: { apiKey: 'k' } } }, async () => {
    throw Object.assign(new Error('Refused'), { responseBody: 'Wrong key' })
  })
  await click('Check')
  await dialog.getByRole('button', { name: 'gpt-4o', exact: true }).click()
  // The body of the answer is quoted, not the `Refused` of the error around it.
  await expect.element(page.getByText('Wrong key')).toBeVisible()
  // No `models` key may appear: without a new capability the check ends before it would write the
  // list.
  expect(read('openai')).toEqual({ apiKey: 'k' })
})

test('the keyboard alone sets a provider up, and what is typed is stored at once', async () => {
  await show('bedrock')
  const check = page.getByRole('button', { name: 'Check' })
  // Neither key of Bedrock is set yet, which is an obstacle to the check.
  await expect.element(check).toBeDisabled()
  await userEvent.tab() // past the link to the provider
  // The loop adds one Tab before each text. The second and third bring another, to pass the stop
  // between two fields, such as the toggle that shows a secret.
  for (const text of ['id', '{Tab}secret', '{Tab}eu-west-1']) await userEvent.keyboard(`{Tab}${text}`)
  // Nothing was saved or confirmed; the fields store each change themselves.
  expect(read('bedrock')).toMatchObject({ accessKey: 'id', secretKey: 'secret', region: 'eu-west-1' })
  await expect.element(check).toBeEnabled()
})

test('a provider of the user says where its requests go, and is deleted only when they mean it', async () => {
  const providers = { mine: { apiKey: 'k', apiHost: 'models.example' } }
  await page.viewport(1000, 700)
  const { router } = await show('mine', { customProviders: [mine], providers })
  await expect.element(page.getByText('https://models.example/v1/chat/completions')).toBeVisible()
  // The mode is the provider's type, by which `previewAddress` picks how to complete the same
  // host.
  await page.getByRole('combobox', { name: 'API Mode' }).click()
  await page.getByRole('option', { name: 'Google Gemini API Compatible' }).click()
  await expect.element(page.getByText('models.example/v1beta/models/[model]')).toBeVisible()
  await page.getByTestId('settings-provider-delete').click()
  await click('Confirm')
  await expect.element(page.getByText('Provider not found')).toBeVisible()
  expect(rendererApplication.settings.getSettings().customProviders?.map(({ id }) => id)).not.toContain('mine')
  // Deleting takes the provider out of `customProviders`, while its settings with key and host
  // stay stored.
  expect(read('mine')).toEqual(providers.mine)
  expect(router.latestLocation.pathname).toBe('/settings/provider')
})

test('people paste the code of a sign-in, use it in place of their key, and go back to that', async () => {
  // In this flow people copy a code from a page in their browser into the dialog.
  const info = { providerId: 'claude', name: 'Claude', flowType: 'code-paste' as const }
  vi.spyOn(platform, 'getOAuthProviders').mockResolvedValue([info])
  vi.spyOn(platform, 'openLink').mockResolvedValue()
  const cancelled = vi.spyOn(platform, 'cancelLogin').mockResolvedValue({ success: true })
  const started = vi.spyOn(platform, 'startLogin').mockResolvedValue({
    success: true,
    authUrl: 'https://a.example',
    instructions: 'Paste',
  })
  // The answers are used up in order: the first code is refused, the second brings the
  // credentials.
  const exchange = vi
    .spyOn(platform, 'exchangeLoginCode')
    .mockResolvedValueOnce({ success: false, error: 'Too old', isRefusal: true })
    .mockResolvedValueOnce({ success: true, credentials: { accessToken: 'a' } })
  await show('claude', { providers: { claude: { apiKey: 'key' } } })

  await click('Login with OAuth')
  const field = dialog.getByRole('textbox', { name: 'Paste' })
  await field.fill(' old ')
  expect(await findAccessibilityFaults()).toEqual([])
  await click('Confirm')
  await expect.poll(() => uiStore.getState().toasts.map(({ content }) => content)).toContain('Too old')
  // Escape must not cost people the dialog or what they have typed, even after a refusal.
  await userEvent.keyboard('{Escape}')
  await expect.element(field).toHaveValue(' old ')
  // A refused code is spent, and so is the page that gave it.
  await click('Open Authorization Page')
  await expect.element(field).toHaveValue('')
  // Opening the page again has to begin a new login, not show the address of the first.
  await expect.poll(() => started.mock.calls.length).toBe(2)
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await expect.element(dialog).not.toBeInTheDocument()
  // Leaving the dialog also ends the login that the platform has under way.
  expect(cancelled).toHaveBeenCalledWith('claude')

  await click('Login with OAuth')
  await field.fill('new')
  // Enter has to submit the code just as the button does.
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByText('Logged in')).toBeVisible()
  expect(exchange).toHaveBeenLastCalledWith('claude', 'new')
  // The credentials are stored beside the API key, and `activeAuthMode` says which of them is in
  // use.
  expect(read('claude')).toMatchObject({ apiKey: 'key', activeAuthMode: 'oauth', oauth: { accessToken: 'a' } })
  expect(await findAccessibilityFaults()).toEqual([])
  for (const name of ['API Key (Using OAuth)', 'API Host (Using OAuth)']) {
    await expect.element(page.getByLabelText(name)).toBeDisabled()
  }
  await page.getByRole('radiogroup').getByText('API Key').click()
  // The option in the radio group bears the same label, so the last match is taken to get the
  // input.
  await expect.element(page.getByLabelText('API Key', { exact: true }).last()).toBeEnabled()
  // Going back to the key only switches the mode; the credentials stay until the logout below.
  expect(read('claude')).toMatchObject({ activeAuthMode: 'apikey', oauth: { accessToken: 'a' } })
  await click('Logout')
  // `toEqual` treats an undefined `oauth` like a missing one, so this holds whether the logout
  // clears the value or removes the key.
  expect(read('claude')).toEqual({ apiKey: 'key', activeAuthMode: 'apikey', oauth: undefined })
})

// Each row names the case, the sign-ins on offer, the text that must appear and the text that must
// not.
test.each([
  ['none, and says so', [], 'This version offers no sign-in yet.', 'Login with OAuth'],
  [
    'one',
    [{ providerId: 'qwen-portal', name: 'Qwen Portal', flowType: 'device-code' as const }],
    'Login with OAuth',
    'This version offers no sign-in yet.',
  ],
])('a provider without keys offers a sign-in: %s', async (_, offered, shown, missing) => {
  vi.spyOn(platform, 'getOAuthProviders').mockResolvedValue(offered)
  await show('qwen-portal')
  await expect.element(page.getByText(shown)).toBeVisible()
  // Checked only after the other text is visible, since before the page is drawn nothing would be
  // found in either case. `query` gives null for no match instead of throwing.
  expect(page.getByText(missing).query()).toBeNull()
})
