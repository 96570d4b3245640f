// People close the window while a reply is being written: it ends first, unseen.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { type DesktopProgram, startOnDesktop } from './desktop-program'

let service: ModelService
beforeAll(async () => {
  service = await startModelService()
})
afterAll(() => service.close())

const start = () => startOnDesktop({ withPanel: true, env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
const window = ({ desktop }: DesktopProgram) => expect.poll(async () => (await desktop.findWindow()) !== null)

/** Begins a reply that has its second half when the test says so. */
async function ask(program: DesktopProgram, question: string) {
  let endReply = () => {}
  const isOver = new Promise<void>(resolve => {
    endReply = resolve
  })
  service.script([{ text: 'First half' }, { pause: isOver }, { text: ', second half.' }])
  const chat = new ChatPage(await program.joinPage())
  await chat.page.getByTestId('message-input').waitFor()
  await chat.send(question)
  return { chat, endReply }
}
const isHalf = (messages: { text: string }[]) => messages.at(-1)?.text === 'First half'
const isWhole = (messages: { text: string }[]) => messages.at(-1)?.text === 'First half, second half.'

const CLOSED = 'closed in any way, the window hides until the reply has ended, and the next start shows all of it'
test(CLOSED, { timeout: 150_000 }, async () => {
  const program = await start()
  const ways: [string, () => Promise<unknown>][] = [
    [
      'its button',
      () =>
        program.joinPage().then(page => page.locator('[data-controls]').getByRole('button', { name: 'Close' }).click()),
    ],
    ['a key', () => program.desktop.press('ctrl+w')],
    ['the desktop', () => program.desktop.press('alt+F4')],
  ]
  for (const [index, [way, close]] of ways.entries()) {
    const { chat, endReply } = await ask(program, `Closed by ${way}`)
    await chat.see(isHalf)
    const address = await chat.getAddress()
    await close()
    await window(program).toBe(false)
    expect([way, chat.page.isClosed()]).toEqual([way, false])
    endReply()
    await expect.poll(() => chat.page.isClosed(), { timeout: 15_000 }).toBe(true)

    await program.startAgain().ended
    await expect.poll(program.pagesSeen, { timeout: 15_000 }).toBe(index + 2)
    const next = new ChatPage(await program.joinPage())
    await next.open(address)
    await next.see(isWhole)
    await next.goHome()
  }
})

test('closed right after Enter it hides too, and stays for whoever brings it back in time', async () => {
  const program = await start()
  const { chat, endReply } = await ask(program, 'At once')
  await program.desktop.press('ctrl+w')
  await window(program).toBe(false)
  await program.startAgain().ended
  await window(program).toBe(true)
  endReply()
  await chat.see(isWhole)
  expect(program.pagesSeen()).toBe(1)
  expect(await program.desktop.findWindow()).not.toBeNull()
})

test('whoever quits ends everything at once, with what has arrived', async () => {
  const program = await start()
  const { chat } = await ask(program, 'Quit')
  await chat.see(isHalf)
  const address = await chat.getAddress()
  await program.desktop.press('ctrl+w')
  await window(program).toBe(false)
  await program.panel?.choose(2)
  await program.ended
  const next = program.startAgain()
  await next.output(/the page is ready/)
  const again = new ChatPage(await program.joinPage())
  await again.open(address)
  await again.see(messages => isHalf(messages) && !messages.at(-1)?.generating)
})
