// Each switch and field of the chat settings changes what it names, in the next new chat at the latest.
import type { Page } from 'playwright'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type ModelService, type ServiceRequest, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import { ChatPage, preferPlainChats } from './chat-page'
import { until } from './desktop'
import { type Program, startProgram } from './program'

const ids = TestId.settings
/**
 * One reply has something for each switch that concerns rendering: bold text, a formula, a
 * diagram, and a block of twelve lines that is long enough to collapse. It ends with a web page,
 * which the test of the preview needs.
 */
const REPLY = `It is **late**. $$x^2$$

\`\`\`mermaid
graph TD; A-->B
\`\`\`

\`\`\`html
${'<p>A page</p>\n'.repeat(12)}\`\`\``

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

beforeAll(async () => {
  // The program also asks the model things on its own account. Those requests get the answers
  // meant for them, and whatever answerProgram does not know gets the reply above.
  service = await startModelService({ reply: asked => answerProgram(asked) ?? REPLY })
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
  chat = new ChatPage(page)
  await page.setViewportSize({ width: 1000, height: 800 })
  await preferPlainChats(page)
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})
/** The settings lie above the page on which the next chat begins, as people have them there. */
beforeEach(() => page.evaluate(() => location.assign('#/')))

const settings = () => page.getByRole('dialog')

/**
 * Does something in the chat settings and comes back. It returns only when the dialog is gone, so
 * that the next message goes to the page and not to the settings.
 */
async function change(act: () => Promise<unknown>): Promise<void> {
  await page.getByTestId(TestId.sidebar.settingsTrigger).click()
  await page.getByTestId(ids.navChat).click()
  await act()
  await page.keyboard.press('Escape')
  await settings().waitFor({ state: 'detached' })
}

/** Begins a chat, and gives what the model was sent for it. */
async function ask(text = 'What time is it?'): Promise<ServiceRequest> {
  // Requests pile up over all tests, so only those after this point can belong to the message.
  const before = service.requests.length
  await chat.send(text)
  // What the program asks by itself can arrive among them and is passed over, by the same check
  // that chose the reply.
  const isQuestion = ({ asked }: ServiceRequest) => asked && answerProgram(asked) === undefined
  const request = await until(async () => service.requests.slice(before).find(isQuestion) ?? null)
  // The request is known before its reply is complete. Waiting for the end lets callers look at a
  // finished message.
  await chat.see(messages => messages.at(-1)?.role === 'assistant' && !messages.at(-1)?.generating)
  return request
}

/**
 * Both helpers give back a function, so that the page is looked at when a test calls it, after the
 * reply, and not when the table is built.
 */
const count = (selector: string) => () => page.locator(`main ${selector}`).count()
const stats = (pattern: RegExp) => async () =>
  (await page.locator('main .message-stats').allInnerTexts()).some(text => pattern.test(text))

/**
 * What a switch changes is seen either in the request or on the page. The value may be of any
 * type, since it is only compared with another of its kind.
 */
type Look = (request: ServiceRequest) => unknown

test.each<[label: string, look: Look]>([
  ['Stream output', ({ asked }) => asked?.stream],
  ['Show Avatar', count('.message .avatar')],
  ['Hide system prompt', count('[data-message-role=system]')],
  ['Auto-scroll new messages to top', () => ask('And now?').then(count('.message-row[data-new]'))],
  ['show message word count', stats(/words/)],
  ['show message token usage', stats(/tokens/)],
  ['show model name', stats(/GPT/)],
  ['show message timestamp', stats(/\d\d:\d\d/)],
  ['show first token latency', stats(/\d\.\ds/)],
  ['Auto-collapse code blocks', count('.code-block[data-collapsed]')],
  ['Spell Check', () => page.getByTestId(TestId.chat.messageInput).evaluate((field: HTMLElement) => field.spellcheck)],
  ['Markdown Rendering', count('.message strong')],
  ['LaTeX Rendering (Requires Markdown)', count('.katex')],
  ['Mermaid Diagrams & Charts Rendering', count('.message .code-block')],
  ['Inject default metadata', ({ asked }) => asked?.messages[0]?.text.length],
])('"%s"', async (label, look) => {
  // Looks once with the switch as it is and once after a click, each time in a new chat. The two
  // must differ, whichever way the switch stood at first, so the table need not know the defaults.
  const seen: unknown[] = []
  for (const isChanged of [false, true]) {
    if (isChanged) await change(() => settings().getByRole('switch', { name: label }).click())
    await page.evaluate(() => location.assign('#/'))
    const request = await ask()
    seen.push(await look(request))
  }
  expect(seen[0]).not.toEqual(seen[1])
  // The switch goes back to where it was, as all cases share one program.
  await change(() => settings().getByRole('switch', { name: label }).click())
})

test('"Auto-Generate Chat Titles"', async () => {
  const title = page.getByRole('main').getByRole('heading', { level: 1 })
  await ask('Where is the moon?')
  await title.filter({ hasText: 'Where is the moon?' }).waitFor()
  const flip = () => change(() => settings().getByRole('switch', { name: 'Auto-Generate Chat Titles' }).click())
  await flip()
  await page.evaluate(() => location.assign('#/'))
  await ask('Where is the sun?')
  // That a title stays away cannot be waited for. So a second question and its whole reply go by
  // before the title is read.
  await ask('Where is the sea?')
  expect(await title.innerText()).toBe('Untitled')
  await flip()
})

test('what is written holds for the next chat, 0 too, though the page on which it begins was open all the time', async () => {
  await change(async () => {
    await page.getByTestId(ids.defaultPrompt).fill('Speak in verse.')
    // The zero is the telling value: code that takes it for an empty field would leave it out of
    // the request.
    for (const [field, text] of [
      [ids.temperature, '0'],
      [ids.topP, '0.4'],
      [ids.maxContext, '2'],
    ] as const) {
      await page.getByTestId(field).fill(text)
      await page.getByTestId(field).press('Enter')
    }
    // People press Escape while they are still in the field.
    await page.getByTestId(ids.defaultPrompt).press('End')
    await page.keyboard.type(' Rhyme.')
  })
  const { asked, body } = await ask()
  expect(asked?.messages[0]?.text).toContain('Speak in verse. Rhyme.')
  expect(body).toMatchObject({ temperature: 0, top_p: 0.4 })
  for (const text of ['Two', 'Three']) await ask(text)
  const { asked: last } = await ask('Four')
  // This is the fourth question in the same chat. Without a limit all four would be sent, so fewer
  // than four show that the context was cut.
  expect(last?.messages.filter(({ role }) => role === 'user').length).toBeLessThan(4)
  // Later tests count on the defaults, so the prompt and the numbers are cleared away.
  await change(() => settings().getByRole('button', { name: 'Reset to Default' }).click())
})

test('messages stand as people choose, with the faces that they choose', async () => {
  const picture = { name: 'face.png', mimeType: 'image/png', buffer: Buffer.from(PIXEL, 'base64') }
  await change(async () => {
    await settings().getByRole('button', { name: 'Left-aligned' }).click()
    for (const name of ['User Avatar', 'Default Assistant Avatar']) {
      const group = settings().getByRole('group', { name })
      // The wait begins before the click, because the event would be missed if it came first.
      const chosen = page.waitForEvent('filechooser')
      await group.getByRole('button', { name: 'Upload Image' }).click()
      await (await chosen).setFiles(picture)
      // The button to delete appears once there is a picture, so the upload is done before the
      // next one begins or the settings close.
      await group.getByRole('button', { name: 'Delete' }).waitFor()
    }
  })
  await ask()
  expect(await page.locator('main [data-layout=left]').count()).toBeGreaterThan(1)
  for (const role of ['user', 'assistant']) await page.locator(`main [data-role=${role}] img`).waitFor()
  await change(() => settings().getByRole('button', { name: 'Chat bubbles' }).click())
})

test('a page that a reply has ended with opens by itself, but not before whoever writes', async () => {
  const preview = page.getByRole('dialog', { name: 'Preview' })
  await change(() => settings().getByRole('switch', { name: 'Auto-preview artifacts' }).click())
  await ask()
  await preview.waitFor()
  await page.keyboard.press('Escape')
  await preview.waitFor({ state: 'detached' })

  // The pause of a second leaves time to start writing while the reply is still coming.
  service.script([{ text: REPLY }, { pause: 1000 }, { text: 'The end.' }])
  await chat.send('Again?')
  await page.keyboard.type('I write')
  await chat.see(messages => messages.at(-1)?.text.endsWith('The end.') === true && !messages.at(-1)?.generating)
  // 17 keys at 50 milliseconds each go on for most of a second after the reply has ended. A
  // preview that opened in that time would be counted below, or would take keys away from the
  // field.
  await page.keyboard.type(' on and on and on', { delay: 50 })
  expect(await preview.count()).toBe(0)
  expect(await page.getByTestId(TestId.chat.messageInput).inputValue()).toBe('I write on and on and on')
  // The field is emptied so that the next test does not start with this text in it.
  await page.getByTestId(TestId.chat.messageInput).fill('')
})

test('a long text is pasted as a file only where people want that', async () => {
  const input = page.getByTestId(TestId.chat.messageInput)
  // The text has 13,000 characters. An event made by a script does not put text into the field by
  // itself, so what appears is the work of the program.
  const paste = () =>
    input.evaluate(field => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', 'A long text. '.repeat(1000))
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    })
  // The switch is on at first. This click turns it off, and the one after the first paste turns it
  // on again.
  await change(() => settings().getByRole('switch', { name: 'Paste long text as a file' }).click())
  await paste()
  expect(await page.getByRole('button', { name: /\.txt/ }).count()).toBe(0)
  await change(() => settings().getByRole('switch', { name: 'Paste long text as a file' }).click())
  await paste()
  await page.getByRole('button', { name: /\.txt/ }).waitFor()
})
