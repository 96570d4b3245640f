// The page for pictures as people use it: from the first key to a history that they go back to.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type HostedService, startHostedService } from '../services/hosted-service'
import { type Program, startProgram } from './program'
import { readPictureRecords } from './stored-pictures'

const userData = mkdtempSync(join(tmpdir(), 'parlane-creator-'))
let hosted: HostedService
let program: Program
let page: Page

/**
 * Used again after the kill, on the same profile. It replaces both program and page, and the
 * helpers below read page at each call, so they follow along.
 */
async function start() {
  program = await startProgram({ userData, env: hosted.env })
  page = program.page
  await page.setViewportSize({ width: 1200, height: 800 })
  await page.getByTestId(TestId.sidebar.newImage).click()
}
beforeAll(async () => {
  hosted = await startHostedService()
  // Keeps a picture in the making for a while, so the steps below can act before it is done.
  hosted.pictures.pace = 300
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ configVersion: 15, settings: { serviceKey: 'key' } }))
  await start()
})
afterAll(async () => {
  await program?.stop()
  await hosted?.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

const prompt = () => page.getByRole('textbox', { name: 'Describe the image' })
const button = (name: string) => page.getByRole('button', { name, exact: true })
const result = () => page.getByRole('img', { name: 'Generated image' })
const cards = () => page.getByRole('complementary', { name: 'History' }).getByRole('listitem')
/**
 * There is one such button for each reference that is attached, so their count is the number of
 * references.
 */
const references = () => page.getByRole('button', { name: 'Remove' })
/** Up to the control of that name, as people without a mouse get there. */
async function tabTo(name: string | RegExp) {
  // After 60 steps it gives up, so a control that can't be reached ends in a clear error and not
  // in an endless loop.
  for (let steps = 0; steps < 60; steps++) {
    await page.keyboard.press('Tab')
    const focused = page.locator(':focus').and(page.getByRole('button', { name }))
    // The key is pressed before the check, so a control that already has the focus isn't found
    // until Tab comes round to it again.
    if (await focused.count()) return
  }
  throw new Error(`Tab does not lead to ${name}`)
}

test('who has no model for pictures is one click away from setting one up', async () => {
  // Without userData it doesn't share the profile of the other tests, in which a key is already
  // set.
  const fresh = await startProgram({ env: hosted.env })
  // Stops this second program even when a step below fails.
  onTestFinished(() => fresh.stop())
  await fresh.page.getByTestId(TestId.sidebar.newImage).click()
  await fresh.page.getByRole('button', { name: 'OpenAI', exact: true }).click()
  await fresh.page.getByTestId(TestId.settings.providerApiKey).fill('sk-own')
  await fresh.page.getByTestId(TestId.settings.close).click()
  // The model is chosen as soon as the key is there, without another step on the page.
  await fresh.page.getByRole('button', { name: 'OpenAI - GPT Image 2' }).waitFor()
})

test('the keyboard alone makes a picture, goes on from it and throws it away', async () => {
  await button('Brush 2').waitFor()
  // Nothing was clicked or focused before, so the field for the description must have the focus by
  // itself.
  await page.keyboard.type('A lighthouse')
  // Makes a new line and must not order.
  await page.keyboard.press('Shift+Enter')
  await page.keyboard.type('in fog ')
  const client = await page.context().newCDPSession(page)
  // Begins a composition as an input method does: "wu" is still being turned into a character. The
  // Enter that follows belongs to the composition, so it must not send the order.
  await client.send('Input.imeSetComposition', { text: 'wu', selectionStart: 2, selectionEnd: 2 })
  await client.send('Input.dispatchKeyEvent', { type: 'keyDown', key: 'Enter', code: 'Enter' })
  // Ends the composition by putting the finished character in place of "wu".
  await client.send('Input.insertText', { text: '雾' })
  expect(hosted.pictures.ordered).toEqual([])
  await page.keyboard.press('Enter')
  await page.keyboard.type('The next') // People write on at once.
  await result().waitFor()
  // One order in all, with the line break and the finished character in it: "A lighthouse", then
  // "in fog 雾".
  expect(hosted.pictures.ordered.map(order => order.prompt)).toEqual(['A lighthouse\nin fog 雾'])
  // What was typed while the picture was being made must survive its arrival.
  expect(await prompt().inputValue()).toBe('The next')

  await prompt().focus()
  // Goes back past the controls before the field, so that tabTo, which only moves forward, comes
  // upon those of the picture.
  for (let steps = 0; steps < 4; steps++) await page.keyboard.press('Shift+Tab')
  await tabTo('Use as Reference')
  await page.keyboard.press('Enter')
  await references().waitFor()
  // The text is still "The next", so this second order joins it with the first picture as
  // reference.
  await prompt().press('Enter')
  // Exactly one reference, and its address is that of a picture which the service has made.
  await expect.poll(() => hosted.pictures.ordered[1]?.references).toEqual([expect.stringContaining('/made/')])
  // The reference is used up by the order and isn't carried into the next.
  expect(await references().count()).toBe(0)
  await expect.poll(() => cards().count()).toBe(2)

  // The card is there as soon as the order is, so the end of the making is awaited before the card
  // is deleted.
  await expect.poll(() => button('Stop').count()).toBe(0)
  await tabTo(/Delete: The next/)
  await page.keyboard.press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).press('Enter')
  // One card is left, and the focus must move to its Delete button, or people without a mouse
  // would have to start again from the top.
  await expect.poll(() => cards().count()).toBe(1)
  await page
    .locator(':focus')
    .and(page.getByRole('button', { name: 'Delete: A lighthouse' }))
    .waitFor({ timeout: 5000 })
  // The deleted picture was the one on show, so the page returns to its beginning.
  await page.getByRole('heading', { name: 'Create amazing images' }).waitFor()
})

test('a picture that was being made when the program was killed is had without another order', async () => {
  // Ten times the pace set at the start, so the picture is surely still in the making when the
  // program is killed.
  hosted.pictures.pace = 3000
  await prompt().fill('A ship')
  await prompt().press('Enter')
  // The third order, after the lighthouse and the one that followed it.
  await expect.poll(() => hosted.pictures.ordered.length).toBe(3)
  await button('Stop').waitFor()
  // The kill has to wait until the record with its taskId is stored. Without that id, the next
  // start would have nothing by which to ask for the picture already ordered.
  await expect
    .poll(() => readPictureRecords(page))
    .toContainEqual(expect.objectContaining({ prompt: 'A ship', taskId: expect.any(String) }))
  // Not stop but kill, so nothing can be saved on the way out.
  await program.kill()
  await start()
  await cards().getByText('A ship').click()
  await button('Resume Generation').click()
  await result().waitFor()
  // The service has run on through the kill and its list still holds three orders, so resuming
  // fetched the old picture and did not order a new one.
  expect(hosted.pictures.ordered).toHaveLength(3)
})
