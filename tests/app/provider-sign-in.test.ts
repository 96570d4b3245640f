// Whoever has signed in to a provider needs no key of it.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startModelService } from '../services/model-service'
import { startSignInVendor } from '../services/sign-in-vendor'
import { ChatPage } from './chat-page'
import { startProgram } from './program'
import { findReadable } from './readable-secrets'
import { storeChats } from './stored-chats'

test('people sign in to a provider, are answered, also after a restart, and sign out', async () => {
  const models = await startModelService()
  onTestFinished(() => models.close())
  const vendor = await startSignInVendor(models.origin)
  onTestFinished(() => vendor.close())
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  onTestFinished(() => rmSync(userData, { recursive: true, force: true, maxRetries: 20 }))
  let program = await startProgram({ userData, env: vendor.env })
  onTestFinished(() => program.stop())

  const openChat = () => program.page.evaluate(() => location.assign('#/session/chat'))
  const openProvider = () => program.page.evaluate(() => location.assign('#/session/chat?settings=provider/minimax'))
  const button = (name: string) => program.page.getByRole('button', { name, exact: true })
  const ask = async (question: string, reply: string) => {
    models.script(reply)
    const chat = new ChatPage(program.page)
    await chat.send(question)
    await chat.see(messages => messages.at(-1)?.text === reply)
  }

  await program.page.getByTestId('message-input').waitFor()
  const settings = { provider: 'minimax', modelId: 'MiniMax-M3' }
  await storeChats(program.page, [{ id: 'chat', name: 'Chat', settings }])
  vendor.decision = 'pending'
  await openProvider()
  await button('Login with OAuth').click()
  await program.page.getByText('Enter the code below').waitFor()
  await button('Cancel').last().click()
  await button('Login with OAuth').click()
  await button('Open Authorization Page').waitFor()
  vendor.decision = 'agreed'
  vendor.lifetime = 1 // and so to be renewed before the next message
  await program.page.getByText('Logged in').waitFor()
  await program.page.getByTestId('settings-close').click()
  await ask('Who am I?', 'Somebody I know.')

  await program.stop()
  program = await startProgram({ userData, env: vendor.env })
  await openChat()
  await ask('And now?', 'Still the same.')
  expect(vendor.tokens.length).toBeGreaterThan(2)
  expect(findReadable(vendor.tokens, userData)).toEqual([])
  expect(vendor.tokens.filter(token => program.log().includes(token))).toEqual([])

  await openProvider()
  await button('Logout').click()
  await button('Login with OAuth').waitFor()
  await program.page.getByTestId('settings-close').click()
  const asked = models.requests.length
  await new ChatPage(program.page).send('And now?')
  await program.page.getByTestId('message-error-tips').waitFor()
  expect(models.requests.length).toBe(asked)
})
