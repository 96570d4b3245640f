// Adds, tries out, cancels, saves, switches and deletes MCP servers in the settings, as impatiently as people can, while
// programs start and sign-ins are under way. In the end exactly the stored servers that are on may run, none after
// quitting, and no sign-in may be kept that belongs to no stored server.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Locator, Page } from 'playwright'
import { quoteCommandArg } from '../../src/renderer/ui/settings/mcp/command-line'
import type { Settings } from '../../src/shared/settings/settings'
import { until } from '../app/desktop'
import { startProgram } from '../app/program'
import { signInGate, startMcpService } from '../services/mcp-server'
import { checkThatNoneIsLeft, listServers, MARK, SERVER } from './mcp-processes'

const TEMPERS = ['plain', 'slow', 'forks', 'stays']
const ACTIONS = ['add', 'edit', 'edit', 'switch'] as const
const WAYS_OUT = ['Cancel', 'Save', 'Save', 'Delete', 'Close'] as const
type Done = (typeof ACTIONS)[number] | (typeof WAYS_OUT)[number]

const random = (limit: number) => Math.floor(Math.random() * limit)
const pick = <Item>(items: readonly Item[]) => items[random(items.length)] as Item

export default async function soak(rounds: number): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  const opener = join(folder, 'opener')
  // People take a moment to sign in.
  const signIn = 'setTimeout(() => fetch(process.argv[2]).catch(() => {}), Math.random() * 700)'
  writeFileSync(opener, `#!${process.execPath}\n${signIn}`, { mode: 0o755 })
  const service = await startMcpService(signInGate())
  const program = await startProgram({ env: { HOME: folder, PARLANE_OPENER: opener } })
  const { page } = program
  page.setDefaultTimeout(20_000)
  const done = new Map<Done, number>()
  const count = (what: Done) => done.set(what, (done.get(what) ?? 0) + 1)
  try {
    await page.evaluate(() => location.assign('#/about?settings=mcp'))
    await page.getByRole('button', { name: 'Add Server' }).waitFor()
    for (let round = 0; round < rounds; round++) {
      const cards = page.getByRole('listitem').filter({ hasText: /^server-/ })
      const known = await cards.count()
      const action = known > 0 ? pick(ACTIONS) : 'add'
      const card = cards.nth(random(known))
      count(action)
      if (action === 'switch') await card.getByRole('switch').click({ force: true })
      else {
        if (action === 'edit') await card.getByRole('button', { name: /^Edit/ }).click()
        else await fillIn(page, `server-${round}`, random(2) ? service.url : undefined)
        count(await tryOut(page, page.getByRole('dialog', { name: /MCP Server$/ })))
      }
      await wait(random(300))
    }
    await checkWhatIsKept(page)
  } finally {
    await program.stop()
    service.close()
    rmSync(folder, { recursive: true })
  }
  checkThatNoneIsLeft()
  console.log([...done].map(([what, times]) => `${what}: ${times}`).join(', '))
}

async function fillIn(page: Page, name: string, url: string | undefined): Promise<void> {
  await page.getByRole('button', { name: 'Add Server' }).click()
  await page.getByRole('option', { name: 'Add Custom Server' }).click()
  const dialog = page.getByRole('dialog', { name: 'Add MCP Server' })
  const fill = (label: string, text: string) => dialog.getByRole('textbox', { name: label }).fill(text)
  await fill('Name', name)
  if (url) return fill('URL', url)
  await dialog.getByRole('combobox', { name: 'Type' }).click()
  await page.getByRole('option', { name: 'Local (stdio)' }).click()
  await fill('Command', ['bash', '-c', SERVER, name].map(quoteCommandArg).join(' '))
  await fill('Environment Variables', `TEMPER=${pick(TEMPERS)}\nMARK=${MARK}`)
}

/** Connects, loses patience at some moment, and leaves the dialog in some way. */
async function tryOut(page: Page, dialog: Locator): Promise<Done> {
  const press = async (name: string, within: Page | Locator = page) => {
    const button = within.getByRole('button', { name: new RegExp(`^${name}$`, 'i') }).last()
    if (await button.isVisible()) await button.click({ timeout: 500, force: true }).catch(() => {}) // gone just now
  }
  await press('Connect', dialog)
  await wait(random(2000))
  const way = pick(WAYS_OUT)
  if (way !== 'Close') await press(way, dialog)
  if (way === 'Delete') {
    await page
      .getByText('Are you sure')
      .waitFor({ timeout: 500 })
      .catch(() => {}) // a new one has no such button
    await press('Delete')
  }
  // Escape would close the settings as well when this dialog is just fading away.
  const discard = page.getByRole('button', { name: 'Discard Changes' })
  while (await dialog.isVisible()) {
    await press('Close', dialog)
    // Neither happens when another question lay over the button.
    const answered = [discard.waitFor({ timeout: 2000 }), dialog.waitFor({ state: 'hidden', timeout: 2000 })]
    await Promise.any(answered).catch(() => {})
    await press('Discard Changes')
  }
  return way
}

async function checkWhatIsKept(page: Page): Promise<void> {
  const read = async () => {
    const settings = await page.evaluate(() => parlaneBridge?.invoke('getStoreValue', 'settings'))
    const { servers, oauth = {} } = (settings as Settings).mcp
    const strangers = Object.keys(oauth).filter(owner => !servers.some(({ id }) => id === owner))
    const wanted = servers.filter(({ enabled, transport }) => enabled && transport.type === 'stdio')
    return {
      strangers,
      wanted: wanted.map(({ name }) => name).sort(),
      running: listServers()
        .map(({ command }) => command[3])
        .sort(),
    }
  }
  const isSettled = async () => {
    const { strangers, wanted, running } = await read()
    return strangers.length === 0 && wanted.join() === running.join()
  }
  await until(isSettled).catch(async () => {
    throw new Error(`Something is left: ${JSON.stringify(await read(), null, 1)}`)
  })
}
