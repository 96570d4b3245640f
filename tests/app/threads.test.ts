// How a chat is named, split and copied, in the real window.
import type { Locator, Page } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { createMessage } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage, preferPlainChats } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

/**
 * All tests share one window and its chats, so each begins on the home page, and checks of the
 * list look only at its top.
 */
let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
  chat = new ChatPage(page)
  await page.setViewportSize({ width: 1000, height: 700 })
  await preferPlainChats(page)
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})
beforeEach(() => chat.goHome())

test('a new chat gets its name while its first reply is written', async () => {
  service.script({ steps: [{ text: 'The moon' }, { pause: 6000 }, { text: ' pulls.' }] })
  await chat.send('Why is there a tide?')
  await page.getByTestId('session-title').filter({ hasText: 'Why is there a tide?' }).waitFor()
  // Comes after the wait for the title and still finds the reply being written, which proves that
  // the name did not wait for its end. The pause of six seconds leaves room for both looks.
  await chat.see(messages => messages.at(-1)?.text === 'The moon' && messages.at(-1)?.generating === true)
  await chat.see(messages => messages.at(-1)?.text === 'The moon pulls.')
})

const click = (testId: string) => page.getByTestId(testId).click()
const chooseInMenu = async (trigger: Locator, entry: string) => {
  await trigger.click()
  await page.getByRole('menuitem', { name: entry }).click()
}
/**
 * A thread's button carries `# ` before the name, which tells it apart from a chat of the same
 * name in the list.
 */
const label = (name: string) => page.getByRole('button', { name: `# ${name}` })
const titles = () => page.getByTestId('session-title').allTextContents()

async function seeTexts(...expected: string[]): Promise<void> {
  // Asks again until the texts fit, because the window changes some time after a click. System
  // messages are left out, so no arguments at all mean an empty chat.
  await expect
    .poll(async () => (await chat.read()).flatMap(({ role, text }) => (role === 'system' ? [] : text)))
    .toEqual(expected)
}

/** The reply stays unfinished for as long as the test takes. */
async function beginReply(question: string, text: string): Promise<void> {
  // Each reply needs its script before the question is sent. With the stall, what the tests do
  // next happens while the model is still writing.
  service.script({ steps: [{ text }, 'stall'] })
  await chat.send(question)
  await chat.see(messages => messages.at(-1)?.text === text)
}

test('during a reply people begin another thread, take that back, and go from one to the other', async () => {
  await beginReply('What shall I pack?', 'A coat')
  await page.getByRole('heading', { name: 'What shall I pack?' }).waitFor()
  await click('new-thread-button')
  await click('rollback-thread-button')
  // The count below does not wait, so the removal has to be over before it looks.
  await page.getByTestId('rollback-thread-button').waitFor({ state: 'detached' })
  await seeTexts('What shall I pack?', 'A coat')
  expect(await label('New Thread').count()).toBe(0)

  await click('new-thread-button')
  await label('New Thread').waitFor()
  await beginReply('Where to?', 'To Lisbon')
  // Once something has been said in the new thread, it can no longer be taken back.
  expect(await page.getByTestId('rollback-thread-button').count()).toBe(0)
  // The thread is named after its first question by now, so `New Thread` would not find it.
  await chooseInMenu(label('Where to?'), 'Edit Thread Name')
  await page.keyboard.type('Goal')
  await page.keyboard.press('Enter')
  await label('Goal').waitFor()

  await chooseInMenu(label('What shall I pack?'), 'Continue this thread')
  // The continued thread moves to the end, where new messages go, and the one that was open until
  // now stands before it.
  await seeTexts('Where to?', 'To Lisbon', 'What shall I pack?', 'A coat')
  await page.reload()
  await seeTexts('Where to?', 'To Lisbon', 'What shall I pack?', 'A coat')
  // After the reload the chat must still take a question, although both earlier replies were cut
  // short.
  await beginReply('Anything else?', 'Shoes')
})

test('during a reply a thread becomes a chat, and a chat is copied, emptied and deleted', async () => {
  await beginReply('One?', 'First')
  await page.getByRole('heading', { name: 'One?' }).waitFor()
  await click('new-thread-button')
  await label('New Thread').waitFor()
  await beginReply('Two?', 'Second')

  await click('session-header-menu-trigger')
  await click('session-thread-history')
  const drawer = page.getByTestId('session-thread-history-drawer')
  await drawer.getByText('One?').waitFor()
  await page.keyboard.press('Escape')
  // The thread leaves its chat and becomes one of its own, which the window then shows, placed
  // right below the chat it came from.
  await chooseInMenu(label('Two?'), 'Move to Conversations')
  await seeTexts('Two?', 'Second')
  expect((await titles()).slice(0, 2)).toEqual(['One?', 'Two?'])

  await beginReply('Three?', 'Third')
  await click('session-header-menu-trigger')
  await click('session-duplicate')
  // The copy bears the same name as its source, so only the second `Two?` shows that it exists.
  await expect.poll(async () => (await titles()).slice(0, 3)).toEqual(['One?', 'Two?', 'Two?'])
  // This line stands in the copy. Seeing it first makes sure that the next question goes there.
  await page.getByText('Forked from conversation').waitFor()
  await beginReply('Four?', 'Fourth')
  await click('session-header-menu-trigger')
  await click('session-clear-messages')
  await click('session-clear-messages-confirm')
  // Emptied, the chat still exists and takes the next question.
  await seeTexts()
  await beginReply('Five?', 'Fifth')
  await seeTexts('Five?', 'Fifth')
})

test('a thread is deleted where it begins and in the list of threads, however quickly people press', async () => {
  // The chat gets three earlier threads, and its own `messages` are the thread now open.
  const threads = ['One', 'Two', 'Three'].map(name => ({
    id: name,
    name,
    createdAt: Date.now(),
    messages: [createMessage('user', `${name}?`)],
  }))
  await storeChats(page, [{ id: 'split', name: 'Split', threads, messages: [createMessage('user', 'Now?')] }])
  await chat.open('#/session/split')
  // Deleting takes two clicks: the first turns the entry into a question, and the menu stays open
  // for the second.
  const deleteInMenu = async (trigger: Locator) => {
    await trigger.click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    await page.getByRole('menuitem', { name: 'Confirm?' }).click()
  }
  await deleteInMenu(label('Two'))
  await click('session-header-menu-trigger')
  await click('session-thread-history')
  const rows = page.getByTestId('session-thread-history-drawer').getByRole('listitem')
  await deleteInMenu(rows.filter({ hasText: 'One' }).getByRole('button', { name: 'More' }))
  // Four rows at first, three earlier threads and the open one. `Two` went where it begins and
  // `One` went here, which leaves two.
  await expect.poll(() => rows.count()).toBe(2)
  await page.keyboard.press('Escape')
  await seeTexts('Three?', 'Now?')
  // Shows that both deletions were stored and that neither brought back what the other had
  // removed.
  await page.reload()
  await seeTexts('Three?', 'Now?')
})

test('a chat without a name gets one when people come back to it', async () => {
  const [question, answer] = [
    createMessage('user', 'Where is the sea?'),
    createMessage('assistant', 'Behind the dunes'),
  ]
  // `Untitled` stands for having no name. Nothing is sent in this test, so opening the chat alone
  // has to bring the title.
  await storeChats(page, [{ id: 'unnamed', name: 'Untitled', messages: [question, answer] }])
  await chat.open('#/session/unnamed')
  await page.getByRole('heading', { name: 'Where is the sea?' }).waitFor()
})
