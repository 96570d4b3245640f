// Files on their way into a chat, in the real window.
import { mkdtempSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { makePdf } from '../services/make-pdf'
import { type ModelService, startModelService } from '../services/model-service'
import { answerProgram } from '../services/replies'
import { sampleTexts, writeSampleFiles } from '../services/sample-files'
import type { AskedFor } from '../services/wire-formats/wire-format'
import { WAYS } from './attach-files'
import { ChatPage, preferPlainChats } from './chat-page'
import { type Program, startProgram } from './program'

const folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
let samples: string[]
let service: ModelService
let program: Program
let page: Page
let chat: ChatPage

beforeAll(async () => {
  samples = Object.values(await writeSampleFiles(join(folder, 'samples')))
  service = await startModelService()
  await start()
  await preferPlainChats(page) // An agent reads its files with tools.
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
})

/**
 * Used for the first start and for each restart. The data folder and the service stay the same, so
 * what was stored is found again, while program, page and chat are replaced. A page or a locator
 * from before a restart must not be used after it.
 */
async function start(): Promise<void> {
  program = await startProgram({
    userData: join(folder, 'data'),
    env: { PARLANE_ORVENNA_ORIGIN: service.origin },
  })
  page = program.page
  chat = new ChatPage(page)
  await page.getByTestId(TestId.chat.messageInput).waitFor()
}

/** The samples whose texts the model had before it when it gave its last answer. */
function listReadSamples(): string[] {
  // Names come out in the order of sampleTexts, whatever their order in the messages, so a result
  // can be compared with allSamples directly. Without an answer so far the list is empty.
  const text = answered?.messages.map(message => message.text).join('\n') ?? ''
  return Object.entries(sampleTexts).flatMap(([name, says]) => (text.includes(says) ? name : []))
}

const allSamples = Object.keys(sampleTexts)

function write(name: string, content: string | Uint8Array): string {
  const path = join(folder, name)
  writeFileSync(path, content)
  return path
}

/**
 * The last request that was answered with a scripted text. Each later one overwrites it, so look
 * at it before the next question goes out.
 */
let answered: AskedFor | undefined

/**
 * The script has to be in place before `act` sets off the request. Requests that answerProgram
 * deals with leave `answered` alone, so the checks look at the chat's own question.
 */
const answerAs = async (text: string, act: () => Promise<unknown>) => {
  service.script(text, asked => {
    if (answerProgram(asked)) return false
    answered = asked
    return true
  })
  await act()
  // This compares with the last message as a whole. An answer that repeats the one before it could
  // be found before the new one has arrived, so each answer within a chat needs a text of its own.
  await chat.see(messages => messages.at(-1)?.text === text)
}
const ask = (text: string, answer: string) => answerAs(answer, () => chat.send(text))
const click = (testId: string) => page.getByTestId(testId).click()
const remove = async (name: string) => {
  await page.getByText(name, { exact: true }).hover()
  const button = page.getByRole('button', { name: `Remove: ${name}` })
  // The button shows itself while the pointer is over the card. Clicking waits until it has faded
  // in completely.
  await expect.poll(() => button.evaluate(element => getComputedStyle(element).opacity)).toBe('1')
  await button.click()
}

// Nothing waits between attaching and sending, so the files may still be unread when the message
// is sent. All their texts must be in the request nevertheless.
test.each(Object.entries(WAYS))('the model reads files that people %s, though they send at once', async (_, attach) => {
  await chat.goHome()
  await attach(page, samples)
  await ask('What is in these?', 'I have read them.')
  expect(listReadSamples()).toEqual(allSamples)
})

// Goes on in the chat that the test before it left open, so it can not run alone or ahead of that
// one.
test('they are read again after a restart, for another reply, after an edit, and in a copy of the chat', async () => {
  const address = await chat.getAddress()
  await program.stop()
  await start()
  await chat.open(address)
  await page.getByTestId(TestId.message.item).last().hover()
  await answerAs('A second answer', () => click(TestId.message.actionBarRetry))
  expect(listReadSamples()).toEqual(allSamples)

  const question = page.locator('[data-message-role=user]')
  await question.hover()
  await question.getByTestId(TestId.message.actionBarEdit).click()
  await page.getByRole('dialog').getByRole('textbox').fill('What are these about?')
  await answerAs('Birds', () => page.getByRole('button', { name: 'Save & Resend' }).click())
  expect(listReadSamples()).toEqual(allSamples)

  await click(TestId.session.headerMenuTrigger)
  await click(TestId.session.duplicate)
  // The question must not go out before the copy is open, or it would land in the first chat and
  // prove nothing about the copy.
  await expect.poll(() => chat.getAddress()).not.toBe(address)
  await ask('Which birds?', 'Herons')
  expect(listReadSamples()).toEqual(allSamples)
})

test('what is attached and not sent yet is still there after a restart, a long pasted text too', async () => {
  await chat.goHome()
  const field = page.getByTestId(TestId.chat.messageInput)
  await field.fill('What is in these?')
  await WAYS.drop(page, [samples[0] ?? ''])
  // 300 times 15 characters and 8 more make 4508, long enough that the pasted text becomes a card
  // of its own instead of going into the field.
  const longText = `${'The wren sang. '.repeat(300)}The end.`
  await field.evaluate((field, text) => {
    const clipboardData = new DataTransfer()
    clipboardData.setData('text/plain', text)
    field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
  }, longText)
  // The name is matched as a part, so this counts the cards of all files that were read locally,
  // whatever they are called: here report.pdf and the pasted text.
  const countCards = () => page.getByRole('button', { name: ': Parser: Local' }).count()
  await expect.poll(countCards).toBe(2)
  await program.stop()
  await start()
  // Counted once and without polling: by the time the message field is there, both cards have to
  // be back as well.
  expect(await countCards()).toBe(2)
  await answerAs('A heron and a wren', () => click(TestId.chat.send))
  // Only one name, because the pasted text is not among sampleTexts. The next line looks for it
  // separately, and in full.
  expect(listReadSamples()).toEqual(['report.pdf'])
  expect(answered?.messages.at(-1)?.text).toContain(longText)
})

test('files that can not be read say so, and the message goes out without them', async () => {
  await chat.goHome()
  const huge = write('huge.pdf', '')
  // Truncating to a greater length makes a file longer, without writing its content from here. It
  // ends up at 52,428,801 bytes, one more than 50 MB allow.
  truncateSync(huge, 50 * 1024 * 1024 + 1)
  // What the card of each file has to say. The file that is too large is missing here, because it
  // is turned away with a message instead of getting a card.
  const broken = {
    'broken.docx': 'Processing failed',
    'empty.txt': 'No text found',
    'locked.pdf': 'Password-protected',
    'video.ts': 'Processing failed',
  }
  await page.getByTestId(TestId.chat.messageInput).fill('What is in these?')
  await WAYS.drop(page, [
    write('broken.docx', 'PK'),
    write('empty.txt', ''),
    write('locked.pdf', makePdf(['Secret'], { locked: true })),
    write('video.ts', Buffer.from([0x47, 0, 0xff, 0xfe, 0, 0x80])),
    huge,
    samples[0] ?? '',
  ])
  await page.getByText('Chat attachments must be 50 MB or smaller.').waitFor()
  for (const [name, label] of Object.entries(broken)) {
    await page.getByRole('button', { name: `${name}: ${label}`, exact: true }).waitFor()
  }
  // Sending stays shut as long as cards with a failure are there. Only after each of them is
  // removed can the message go out, with the one good file.
  expect(await page.getByTestId(TestId.chat.send).isEnabled()).toBe(false)
  for (const name of Object.keys(broken)) await remove(name)
  await answerAs('A heron', () => click(TestId.chat.send))
  expect(listReadSamples()).toEqual(['report.pdf'])
  expect(answered?.messages.at(-1)?.text).toContain('What is in these?')
})

/**
 * The blanks come on top of one sentence and only cost time. With 50 million the file is read to
 * its end within the test; 400 million are for files that are taken out before that.
 */
const makeSlowPdf = (blanks: number) => makePdf(['The owl slept.'], { commands: Buffer.alloc(blanks, ' ') })

test('a file that is still being read goes along into the new chat, and is ready there when people come back', async () => {
  await chat.goHome()
  await page.getByTestId(TestId.chat.messageInput).fill('Good evening')
  const slow = write('slow.pdf', makeSlowPdf(50_000_000))
  // The Enter goes along with the paste, so that the message is sent before the file is read. The
  // answer to it comes without the file's text.
  await answerAs('Good evening to you', () => WAYS.paste(page, [slow], 'Enter'))
  const address = await chat.getAddress()
  // Proves that the file is still being read after the answer. If reading became faster than that,
  // this wait would fail, and the file would need more blanks.
  await page.getByText('Preparing').first().waitFor()
  await chat.goHome()
  // The file has moved into the chat with its message, so a new chat must not show it too.
  expect(await page.getByText('slow.pdf').count()).toBe(0)
  await chat.open(address)
  await page.getByRole('button', { name: 'slow.pdf: Parser: Local' }).waitFor()
  // The file became ready after the first message, so its text goes out with this second one.
  await ask('Who slept?', 'The owl')
  expect(answered?.messages.at(-1)?.text).toContain('The owl slept.')
})

test('files that are taken out again make room for others at once', async () => {
  await chat.goHome()
  const names = ['a.pdf', 'b.pdf', 'c.pdf', 'd.pdf']
  // Made once and written under four names, since it takes 400 MB of memory.
  const slow = makeSlowPdf(400_000_000)
  await WAYS.drop(
    page,
    names.map(name => write(name, slow)),
  )
  for (const name of names) await remove(name)
  await WAYS.drop(page, samples)
  // The short limit is the point of the test: were the four slow files still being read,
  // report.pdf would have to wait for them and come too late.
  await page.getByRole('button', { name: 'report.pdf: Parser: Local' }).waitFor({ timeout: 10_000 })
})
