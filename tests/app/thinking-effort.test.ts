/*
 * Checks that the level chosen beside the message field reaches the model service as
 * `reasoning_effort` in the request for that very message. The service starts first, because the
 * program gets its address at the start. The second question continues the chat of the first, so a
 * level has to replace the earlier one.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'

let service: ModelService
let program: Program

beforeAll(async () => {
  service = await startModelService({ reply: () => 'Well.' })
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})

test('how much the model is to think goes along with a message that is sent right away', async () => {
  const chat = new ChatPage(program.page)
  const ask = async (level: string, question: string) => {
    await program.page.getByTestId('message-input').fill(question)
    await program.page.getByTestId('reasoning-control-trigger').click()
    await program.page.getByTestId(`reasoning-level-${level}`).click()
    await chat.press('message-send')
    // Needs the question as well as the reply: `Well.` alone would already be true from the turn
    // before.
    await chat.see(messages => messages.at(-1)?.text === 'Well.' && messages.at(-2)?.text === question)
    const request = service.requests.find(({ asked }) => asked?.messages.at(-1)?.text.endsWith(question))
    return request?.body
  }
  expect(await ask('low', 'In a new chat?')).toMatchObject({ reasoning_effort: 'low' })
  expect(await ask('high', 'And now?')).toMatchObject({ reasoning_effort: 'high' })
})
