// The road with one account in place of many keys, in the real window.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { HOSTED_MODELS, type HostedService, LOGIN_CODE, startHostedService } from '../services/hosted-service'
import { WAYS } from './attach-files'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { findReadable } from './readable-secrets'
import { storeChats, WORK_MODE } from './stored-chats'

const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
let service: HostedService
let program: Program
/**
 * A function, because the service's address is known only after beforeAll, and because the program
 * is started twice on the same profile. Orvenna's address leads to the same local service.
 */
const start = () => startProgram({ userData, env: { ...service.env, PARLANE_ORVENNA_ORIGIN: service.origin } })

beforeAll(async () => {
  service = await startHostedService()
  program = await start()
})
afterAll(async () => {
  // The question marks let the clean-up run when beforeAll failed halfway.
  await program?.stop()
  await service?.close()
  // Retries help when files are still being released just after the program has stopped.
  rmSync(userData, { recursive: true, force: true, maxRetries: 20 })
})

const find = (name: string) => program.page.getByTestId(`account-${name}`)
const openAccount = () => program.page.evaluate(() => location.assign('#/?settings=parlane-ai'))
/**
 * Counts only what goes to the models. Signing in and uploading files use other paths and don't
 * change it.
 */
const asked = () => service.requests.filter(({ path }) => path.startsWith('/gateway/')).length

/** With a hosted model, which stand above Orvenna's. */
async function beginChat() {
  await program.page.getByTestId('new-chat-button').click()
  await program.page.getByTestId('model-selector-trigger').click()
  // The same name can stand in the list more than once, so the first is taken.
  await program.page.getByTestId('model-option-name').getByText('Qwen3.8 Flash').first().click()
}

async function ask(question: string, reply: string) {
  // The reply has to be in place before the question is sent, as the service answers with what was
  // scripted.
  service.script(reply)
  const chat = new ChatPage(program.page)
  await chat.send(question)
  // Seeing the text isn't enough: the message must also have stopped generating, or the next
  // question would be sent into a running answer.
  await chat.see(messages => messages.at(-1)?.text.includes(reply) === true && !messages.at(-1)?.generating)
}

test('people sign in by e-mail, and every hosted model answers them, thinks and uses tools', async () => {
  const { page } = program
  await openAccount()
  await find('login').click()
  await find('email').fill('ann@example.com')
  await find('email').press('Enter')
  // Shows that a code was sent and that another can't be asked for at once.
  await page.getByRole('button', { name: /^Resend in \d+s/ }).waitFor()
  // A wrong code comes first. It must be refused with a message and leave the field usable for the
  // right one.
  await find('code').fill('000000')
  await page.getByText('The verification code you entered is incorrect').waitFor()
  await find('code').fill(LOGIN_CODE)
  await find('address').getByText('ann@example.com').waitFor()
  // After the sign-in the focus must still be in the dialog, so that one Tab leads to the button
  // that opens the account in the browser.
  await page.keyboard.press('Tab')
  await page
    .locator(':focus')
    .and(page.getByRole('button', { name: 'Open in Browser: ParlaneAI' }))
    .waitFor()
  await page.getByTestId('settings-provider-model-item').getByText('Claude Opus 5').waitFor()
  await page.getByTestId('settings-close').click()
  // Whoever has just signed in needs no other key.
  await page.getByTestId('model-selector-trigger').getByText('Claude Opus 5').waitFor()
  expect(await page.getByText('Enter your Orvenna key').count()).toBe(0)

  // The model's id serves as the chat's id, its name and its model at once, so the loop can open a
  // chat and find its requests by the same string.
  const settings = (modelId: string) => ({ ...WORK_MODE, provider: 'parlane-ai', modelId })
  const chats = HOSTED_MODELS.map(({ modelId }) => ({ id: modelId, name: modelId, settings: settings(modelId) }))
  await storeChats(page, chats)
  const chat = new ChatPage(page)
  for (const { modelId } of HOSTED_MODELS) {
    await page.getByTestId('message-input').waitFor()
    // Changes only the part after #, so the program goes to the chat without being loaded again.
    await page.evaluate(id => location.assign(`#/session/${id}`), modelId)
    await page.getByRole('heading', { name: modelId }).waitFor()
    const thought = `Tea, says ${modelId}.`
    // Two replies are lined up here and ask adds a third. The model first thinks, then calls the
    // tool, and only after the tool's result gives the answer that ask waits for.
    service.script([{ reasoning: thought }, { toolCall: 'save_memory', input: { content: `Likes ${modelId}` } }])
    await ask('Remember that I like tea', `Yes, ${modelId} will.`)
    const requests = service.requests.filter(({ asked }) => asked?.modelId === modelId)
    // A message with the role "tool" in a later request proves that the result went back to the
    // model.
    const result = requests.flatMap(({ asked }) => asked?.messages ?? []).find(({ role }) => role === 'tool')
    expect(result, `the tool's result for ${modelId}`).toBeDefined()
    await page.getByRole('button', { name: /^(Worked for|\d+ steps)/ }).click() // The way to an answer is folded away.
    await page.getByText('Deeply thought').first().waitFor()
    // No message of the chat may still be marked as being written, not only the last.
    expect((await chat.read()).some(({ generating }) => generating)).toBe(false)
  }
}, 120_000)

test('after a restart it goes on, also when the sign-in has to be renewed', async () => {
  await program.stop()
  // Done while the program is stopped, so the access it has stored is refused at the next start
  // and has to be renewed without a new sign-in.
  service.expireAccess()
  program = await start()
  await openAccount()
  await find('address').getByText('ann@example.com').waitFor()
  await program.page.getByTestId('settings-close').click()

  await beginChat()
  const before = asked()
  await ask('Is it still you?', 'It is.')
  // Greater and not equal to before + 1, as one question may cause more than one request.
  expect(asked()).toBeGreaterThan(before)

  const { page } = program
  await page.getByTestId('new-chat-button').click()
  await page.getByText('What can I help you with today?').waitFor()
  // A new chat takes up the model chosen last, also after the restart above.
  expect(await page.getByTestId('model-selector-trigger').innerText()).toContain('Qwen3.8 Flash')
  expect(await page.getByText('Enter your Orvenna key').count()).toBe(0)
})

test('the service reads what this machine can not, once people have chosen its parser', async () => {
  const { page } = program
  const folder = mkdtempSync(join(tmpdir(), 'parlane-files-'))
  // The content is only a repeated sentence, 52,428,800 bytes of it, so despite its name the file
  // can't be opened as a document here and has to go to the service.
  const file = join(folder, 'broken.docx')
  // As large as a file may be: it must not pass the page.
  writeFileSync(file, Buffer.alloc(50 * 1024 * 1024, 'no file of Office'))
  await page.evaluate(() => location.assign('#/?settings=document-parser'))
  await page.getByRole('combobox').first().click()
  await page.getByRole('option', { name: 'ParlaneAI' }).click()
  await page.getByTestId('settings-close').click()
  await beginChat()
  // At work an agent gets the file itself.
  await page.getByTestId('agent-mode-trigger').click()
  // Switches to chat mode, in which the file's text is sent to the model.
  await page.getByTestId('agent-mode-chat').click()
  await page.keyboard.press('Escape')
  await WAYS.pick(page, [file])
  // The upload has to be done before the question, or the question might leave without the file's
  // text.
  await expect.poll(() => service.requests.some(({ path }) => path === '/api/files/create')).toBe(true)
  await ask('What is in it?', 'Nothing.')
  const text = 'The service has read broken.docx.'
  // The text that the service has read must arrive in a request to the model, not merely in the
  // chat's window.
  expect(service.requests.some(({ asked }) => asked?.messages.some(message => message.text.includes(text)))).toBe(true)
  rmSync(folder, { recursive: true })
})

test('no token, key or code stands readable in the profile or the log', () => {
  const secrets = [...service.tokens, service.serviceKey]
  // An empty list would let both checks below pass. More than 4 means at least four tokens beside
  // the key, as the earlier tests sign in and renew.
  expect(secrets.length).toBeGreaterThan(4)
  // Searches the whole profile, which both runs of the program have written to.
  expect(findReadable(secrets, userData)).toEqual([])
  expect(secrets.filter(secret => program.log().includes(secret))).toEqual([])
})

test('who signs out is asked for no more', async () => {
  await openAccount()
  await find('logout').click()
  await find('login').waitFor()
  await program.page.getByTestId('settings-close').click()
  // An older chat with a hosted model, so sending in it would need the account that was just left.
  await program.page.getByTestId('session-item').first().click()
  const before = asked()
  await new ChatPage(program.page).send('And now?')
  await program.page.getByTestId('message-error-tips').waitFor()
  // Read after the error is shown, when a request would have been counted. The number must not
  // have moved at all.
  expect(asked()).toBe(before)
})
