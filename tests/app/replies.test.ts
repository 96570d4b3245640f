/*
 * Runs the program against a scripted model service and checks that replies survive stops,
 * retries, edits, restarts and reloads. Each script is set before the action that asks for the
 * reply, and the page is then polled until the conversation reads as expected. The first test
 * keeps one profile folder over two starts, so what the second shows must have been stored. The
 * last hands over to a longer run of disturbances.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startModelService } from '../services/model-service'
import disturbReplies from '../soak/replies.soak'
import { ChatPage, preferPlainChats } from './chat-page'
import { startProgram } from './program'

test('a stopped reply, a new one beside it and an edited question are the same after a restart', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  const service = await startModelService()
  const env = { PARLANE_ORVENNA_ORIGIN: service.origin }
  let program = await startProgram({ userData, env })
  await preferPlainChats(program.page)
  let chat = new ChatPage(program.page)
  const readConversation = async () =>
    (await chat.read())
      .filter(({ role }) => role !== 'system')
      .map(({ text, generating }) => text + (generating ? '…' : ''))
  const see = (...expected: string[]) => expect.poll(readConversation, { timeout: 15_000 }).toEqual(expected)

  // The stall holds the reply open after 'Well,', so that the stop meets it half written.
  service.script([{ text: ['Well,'] }, 'stall'])
  await chat.send('Why?')
  await see('Why?', 'Well,…')
  await chat.press('message-stop')
  await see('Why?', 'Well,')

  service.script('Because.')
  // The stopped reply isn't lost: the retry puts 'Because.' beside it, and the last step comes
  // back to it.
  await chat.press('message-action-bar-retry')
  await see('Why?', 'Because.')

  service.script('Now.')
  await chat.press('message-action-bar-edit', 1) // The first one belongs to the instructions.
  await program.page.getByRole('dialog').getByRole('textbox').fill('When?')
  await program.page.getByRole('dialog').getByRole('textbox').press('Control+Shift+Enter')
  await see('When?', 'Now.')

  const address = await chat.getAddress()
  await program.stop()
  program = await startProgram({ userData, env })
  chat = new ChatPage(program.page)
  await chat.open(address)
  await see('When?', 'Now.')
  // The first switch belongs to the question and leads from 'When?' back to 'Why?' with its latest
  // reply.
  await chat.press('message-fork-previous')
  await see('Why?', 'Because.')
  // Now the reply has a switch too, the second on the page, which leads from 'Because.' to
  // 'Well,'.
  await chat.press('message-fork-previous', 1)
  await see('Why?', 'Well,')

  await program.stop()
  await service.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 20 })
})

test('a reload keeps every word of a reply that has just begun', async () => {
  const service = await startModelService()
  onTestFinished(() => service.close())
  const program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  onTestFinished(() => program.stop())
  const chat = new ChatPage(program.page)
  service.script([{ text: ['Once', ' upon', ' a time'] }, 'stall'])
  await chat.send('Tell me')
  await chat.see(messages => messages.at(-1)?.text === 'Once upon a time')
  await program.page.reload()
  // The text alone would also match before the reload; the reply must have stopped generating as
  // well.
  await chat.see(messages => messages.at(-1)?.text === 'Once upon a time' && !messages.at(-1)?.generating)
})

test('a disturbed reply leaves a chat that goes on', () => disturbReplies(10), 180_000)
