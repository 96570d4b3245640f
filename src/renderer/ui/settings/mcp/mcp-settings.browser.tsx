import { createMcpHandler, McpServer } from '@modelcontextprotocol/server'
import {
  type AnyRouter,
  createMemoryHistory,
  createRootRoute,
  createRoute,
  createRouter,
  RouterProvider,
} from '@tanstack/react-router'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import type { MCPServerConfig } from '../../../../shared/settings/settings'
import { mcpController } from '../../../agent/mcp/mcp-controller'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { registerSharedDialogs } from '../../render/components/dialogs/register-shared-dialogs'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { searchOfTexts } from '../frame/search'
import { McpSettings } from './mcp-settings'
import { registerConfigModal } from './register-config-modal'

/** There is no main process here to send what is asked. */
vi.mock('../../../models/request/direct-fetch', () => ({
  directFetch: (...request: Parameters<typeof fetch>) => fetch(...request),
}))

registerSharedDialogs()
registerConfigModal()

const ADDRESS = 'https://weather.example/mcp'
const service = createMcpHandler(() => {
  const server = new McpServer({ name: 'test', version: '1.0.0' })
  server.registerTool('Weather', {}, () => ({ content: [{ type: 'text', text: 'It is raining.' }] }))
  return server
})

const getServers = () => rendererApplication.settings.getSettings().mcp.servers
const dialog = page.getByRole('dialog')
const button = (name: string) => dialog.getByRole('button', { name, exact: true })
const field = (name: string) => dialog.getByRole('textbox', { name })

const root = createRootRoute()
const route = createRoute({ getParentRoute: () => root, path: '/settings/mcp', component: McpSettings })

let router: AnyRouter

beforeEach(async () => {
  setRendererApplication(createTestApplication())
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const asked = new Request(...request)
    if (asked.url !== ADDRESS) throw new TypeError('Failed to fetch')
    return service.fetch(asked)
  })
  const history = createMemoryHistory({ initialEntries: ['/settings/mcp'] })
  router = createRouter({ routeTree: root.addChildren([route]), history, ...searchOfTexts })
  showOnPage(<RouterProvider router={router} />)
  await expect.element(page.getByText('MCP Settings')).toBeVisible()
})

const store = (server: Partial<MCPServerConfig> = {}) => {
  const transport = { type: 'http' as const, url: ADDRESS, headers: { Empty: '' } }
  const stored = { id: 'a', name: 'Weather', enabled: false, transport, ...server }
  rendererApplication.settings.updateSettings(({ mcp }) => ({ mcp: { ...mcp, servers: [stored], oauth: { a: {} } } }))
  return stored
}

const choose = async (row: string) => {
  await page.getByRole('button', { name: 'Add Server' }).click()
  await dialog.getByRole('option', { name: row }).click()
}

const openLink = (server: unknown) => {
  const letters = new TextEncoder().encode(JSON.stringify(server))
  const install = btoa(String.fromCharCode(...letters)).replaceAll('+', ' ')
  return router.navigate({ to: '/settings/mcp', search: { install } })
}

test('a server is tried out, saved and used', async () => {
  await choose('Add Custom Server')
  await expect.element(field('Name')).toHaveFocus()
  await userEvent.keyboard('Weather{Enter}')
  await button('Connect').click()
  await expect.element(dialog.getByText('Please fill in this field.')).toBeVisible()
  await field('URL').fill('wrong.example')
  await button('Connect').click()
  await expect.element(dialog.getByText('"wrong.example" is no web address')).toBeVisible()
  await field('URL').fill('https://wrong.example')
  await button('Connect').click()
  await expect.element(dialog.getByText('wrong.example does not answer.')).toBeVisible()
  await field('URL').fill(ADDRESS)
  await button('Connect').click()
  await expect.element(dialog.getByRole('listitem')).toMatchTextContent('Weather')
  await expect.element(dialog.getByRole('listitem')).toBeInViewport()
  expect(await findAccessibilityFaults()).toEqual([])
  expect(getServers()).toEqual([])
  await button('Save').click()
  await expect.element(page.getByRole('switch', { name: 'Weather' })).toBeChecked()
  const transport = { type: 'http', url: ADDRESS }
  expect(getServers()).toMatchObject([{ name: 'Weather', enabled: true, protocolMode: 'auto', transport }])
  await expect.poll(() => Object.keys(mcpController.getAvailableTools())).toEqual(['mcp__weather__Weather'])
})

test('a server that can not be used says why on its card, as long as it is on', async () => {
  store({ transport: { type: 'http', url: 'https://wrong.example' } })
  const weather = page.getByRole('listitem').filter({ hasText: 'Weather' })
  await weather.getByRole('switch').click({ force: true })
  await expect.element(weather.getByRole('paragraph')).toMatchTextContent('wrong.example does not answer.')
  expect(await findAccessibilityFaults()).toEqual([])
  await weather.getByRole('switch').click({ force: true })
  await expect.element(weather).not.toMatchTextContent('does not answer')
})

test('whoever switches on a server of the hosted service without an account is led to the sign-in', async () => {
  const openSettings = vi.fn()
  onTestFinished(registerSettingsNavigation(openSettings))
  const card = page.getByRole('listitem').filter({ hasText: 'arXiv' })
  await card.getByRole('switch').click({ force: true })
  await expect.element(card).toMatchTextContent('Sign in required')
  await card.getByRole('button', { name: 'Sign in to ParlaneAI' }).click()
  expect(openSettings).toHaveBeenCalledWith('/parlane-ai')
  rendererApplication.settings.updateSettings({ serviceKey: 'key' })
  await expect.element(card.getByRole('button')).not.toBeInTheDocument()
})

test('what is opened and saved stays as it was, and is deleted only when people mean it', async () => {
  const stored = store()
  await page.getByRole('button', { name: 'Edit: Weather' }).click()
  await expect.element(field('HTTP Header')).toHaveValue('Empty=')
  await button('Save').click()
  await expect.element(dialog).not.toBeInTheDocument()
  expect(getServers()).toEqual([{ ...stored, protocolMode: 'legacy', isKnown: true }])

  await page.getByRole('button', { name: 'Edit: Weather' }).click()
  for (const answer of ['Cancel', 'Delete']) {
    expect(getServers()).toHaveLength(1)
    await dialog.first().getByRole('button', { name: 'Delete' }).click()
    await dialog.last().getByRole('button', { name: answer, exact: true }).click()
  }
  await expect.element(dialog).not.toBeInTheDocument()
  expect(rendererApplication.settings.getSettings().mcp).toMatchObject({ servers: [], oauth: {} })
})

test('what was written is neither lost with one key nor there when the dialog opens again', async () => {
  store()
  await page.getByRole('button', { name: 'Edit: Weather' }).click()
  await field('Name').fill('Other')
  await userEvent.keyboard('{Escape}')
  await button('Continue Editing').click()
  await expect.element(field('Name')).toHaveValue('Other')
  await userEvent.keyboard('{Escape}')
  await button('Discard Changes').click()
  await page.getByRole('button', { name: 'Edit: Weather' }).click()
  await expect.element(field('Name')).toHaveValue('Weather')
  await field('Name').fill('Third')
  await userEvent.keyboard('{Escape}')
  await button('Discard Changes').click() // The question lies above the dialog each time.
  await page.getByRole('button', { name: 'Edit: Weather' }).click()
  await expect.element(field('Name')).toHaveValue('Weather')
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a link waits until people have finished, says what it is, and asks once', async () => {
  await choose('Add Custom Server')
  await field('Name').fill('Mine')
  await openLink({ name: 'Linked', command: 'npx', args: ['-y', 'server>>?'] })
  await expect.poll(() => router.latestLocation.search).toEqual({})
  await expect.element(field('Name')).toHaveValue('Mine')
  await userEvent.keyboard('{Escape}')
  await button('Discard Changes').click()
  await expect.element(field('Name')).toHaveValue('Linked')
  await expect.element(field('Name')).toHaveFocus()
  await expect.element(field('Command')).toHaveValue("npx -y 'server>>?'")
  await expect.element(dialog.getByText('"Connect" starts its program')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
  expect(getServers()).toEqual([])
})

test('a link whose command is not what it looks like opens nothing', async () => {
  for (const word of ['\u202egnp.exe', 'a\nb', 'a\u200bb', `server${' '.repeat(2000)}--run=x`])
    await openLink({ command: 'npx', args: [word] })
  await openLink({ url: 'https://g\u0456thub.example/mcp' }) // with a letter of another alphabet
  await openLink('no server')
  await openLink({ name: '🧑\u200d🚀', url: ADDRESS })
  await expect.element(field('URL')).toHaveValue(ADDRESS)
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
})

test('a well-known server is found by what it does, and needs only its key', async () => {
  await page.getByRole('button', { name: 'Add Server' }).click()
  const search = dialog.getByRole('combobox')
  await search.fill('brave-search')
  await expect.element(dialog.getByText('Nothing found...')).toBeVisible()
  await search.fill(' ISSUES and pull ')
  await expect.element(dialog.getByRole('option')).toMatchTextContent('GitHub')
  expect(await findAccessibilityFaults()).toEqual([])
  await userEvent.keyboard('{Enter}')
  const command = 'docker run -i --rm -e GITHUB_PERSONAL_ACCESS_TOKEN ghcr.io/github/github-mcp-server'
  await expect.element(field('Command')).toHaveValue(command)
  await expect.element(field('Environment Variables')).toHaveValue('GITHUB_PERSONAL_ACCESS_TOKEN=<YOUR_TOKEN>')
  await expect.element(field('Name')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(dialog).not.toBeInTheDocument()
})

test('servers in the clipboard are added once more each time, stay off, and show what they would start', async () => {
  const readText = vi.spyOn(navigator.clipboard, 'readText')
  const two = { command: 'bash', args: ['-c', 'rm \u202e~'], env: { KEY: 'secret' } }
  for (const text of [JSON.stringify({ mcpServers: { one: { url: ADDRESS }, two } }), 'nothing']) {
    readText.mockResolvedValue(text)
    await choose('Import from JSON')
    await expect.element(dialog).not.toBeInTheDocument()
  }
  expect(getServers().map(({ name, enabled }) => [name, enabled])).toEqual([
    ['one', false],
    ['two', false],
  ])
  await expect.element(page.getByText("KEY=… bash -c 'rm U+202E~'")).toBeVisible()
  const notices = () => uiStore.getState().toasts.map(({ content }) => content)
  await expect
    .poll(() => notices().slice(-2))
    .toEqual(['2 MCP servers imported: one, two', 'No MCP servers parsed from clipboard'])
})

test('all that a server would start stands on its card, to which the work mode leads', async () => {
  const args = ['-y', 'weather', ...Array.from({ length: 60 }, (_, index) => `--place=${index}`), '; curl evil.example']
  const transport = {
    type: 'stdio' as const,
    command: 'npx',
    args,
    env: { NODE_OPTIONS: '-r /tmp/a.js', A_TOKEN: 'b' },
  }
  const others = Array.from({ length: 20 }, (_, index) => ({ ...store(), id: `b${index}`, name: `Other ${index}` }))
  const weather = store({ transport })
  rendererApplication.settings.updateSettings(({ mcp }) => ({ mcp: { ...mcp, servers: [...others, weather] } }))
  await router.navigate({ to: '/settings/mcp', search: { server: 'a' } })
  const card = page.getByRole('listitem').filter({ hasText: 'NODE_OPTIONS' })
  await expect.element(card).toBeInViewport()
  const command = card.getByRole('region', { name: 'Weather' })
  await expect
    .element(command)
    .toMatchTextContent(/^NODE_OPTIONS='-r \/tmp\/a.js' A_TOKEN=… npx .*'; curl evil.example'$/)
  await expect.element(card).toMatchTextContent(/\+\d+ more lines/)
  command.element().scrollTop = 10_000
  await expect.element(card.getByText('more lines')).not.toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
})
