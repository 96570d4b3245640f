// The gauge beside the model, in the real window.
import { countTokens } from 'gpt-tokenizer/encoding/cl100k_base'
import type { Page } from 'playwright'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Message } from '../../src/shared/session/message'
import { DEFAULT_SYSTEM_PROMPT } from '../../src/shared/settings/prompts'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { until } from './desktop'
import { type Program, startProgram } from './program'
import { storeChats } from './stored-chats'

let service: ModelService
let program: Program
let page: Page

beforeAll(async () => {
  service = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: service.origin } })
  page = program.page
})
afterAll(async () => {
  await program?.stop()
  await service?.close()
})

/**
 * The texts are hard to count: one looks like a special token of the tokenizer, one sequence has
 * an emoji and Chinese, and one is long. The two chats differ in length, so their figures cannot
 * be mistaken for each other.
 */
const texts = {
  sea: ['What is the tide?', 'It ends with <|endoftext|>, 😀 and 中文.', 'Zwölf Boxkämpfer jagen Viktor. '.repeat(20)],
  moon: ['What is the moon?', 'A stone'],
}
const chatOf = (name: keyof typeof texts) => ({
  id: name,
  name,
  messages: texts[name].map(
    (text, index): Message => ({
      id: `${name}-${index}`,
      role: index % 2 ? 'assistant' : 'user',
      contentParts: [{ type: 'text', text }],
    }),
  ),
})

/**
 * Counts each text by itself and adds up, since joined texts could share a token across the
 * border. The empty set lets `<|endoftext|>` count as ordinary text instead of being refused.
 */
const count = (...counted: string[]) =>
  counted.reduce((sum, text) => sum + countTokens(text, { disallowedSpecial: new Set() }), 0)

const gauge = () => page.getByRole('button', { name: 'Estimated Token Usage' })
const seeGauge = (tokens: number) =>
  until(async () => (await gauge().textContent()) === `Estimated Token Usage: ${tokens}`)

/** Turns to a chat, and gives all figures that the gauge shows from then on. */
function watchGauge(address: string): Promise<string[]> {
  return page.evaluate(async address => {
    const seen = new Set<string>()
    // The gauge of the chat being left may stay for some frames. Remembering the element keeps its
    // figure out of the result.
    const left = document.querySelector('.token-gauge')
    location.assign(address)
    // Looks once per frame, also after `continue`, as the wait is the loop's own step. Only frames
    // with the new gauge count towards the 60, so a slow change of page does not use them up.
    for (let pictures = 0; pictures < 60; await new Promise(requestAnimationFrame)) {
      const gauge = document.querySelector('.token-gauge')
      if (!gauge || gauge === left) continue
      // From `Estimated Token Usage: 57` this keeps `57`. A figure that never changes leaves a
      // single entry in the set.
      seen.add(gauge.textContent.split(': ')[1] ?? '')
      pictures++
    }
    return [...seen]
  }, address)
}

test('the gauge shows what the tokenizer counts, with what is being written', async () => {
  await storeChats(page, [chatOf('sea'), chatOf('moon')])
  await new ChatPage(page).open('#/session/sea')
  await seeGauge(count(...texts.sea))
  const field = page.getByTestId('message-input')
  const draft = 'And what pulls at it, "<|endoftext|>"?'
  await field.fill(draft)
  // The draft counts before it is sent, and emptying the field has to bring the earlier figure
  // back.
  await seeGauge(count(...texts.sea, draft))
  await field.fill('')
  await seeGauge(count(...texts.sea))
})

test('who comes back to a chat finds its figure there at once, also after a restart', async () => {
  const [sea, moon] = [count(...texts.sea), count(...texts.moon)].map(String)
  // The chats are those that the test above stored. The gauge must have settled here first, so
  // that the watch has one to leave.
  await new ChatPage(page).open('#/session/moon')
  await seeGauge(Number(moon))
  // One entry means that the right figure stood there from the first frame. A passing zero or the
  // other chat's figure would be a second entry.
  expect(await watchGauge('#/session/sea')).toEqual([sea])
  expect(await watchGauge('#/session/moon')).toEqual([moon])

  await page.reload()
  await page.getByTestId('message-input').waitFor()
  // The reload has cleared the page's memory, so a figure that is right at once must come from
  // what was stored.
  expect(await watchGauge('#/session/sea')).toEqual([sea])
})

test('a new question and its answer are counted as soon as they are there', async () => {
  const chat = new ChatPage(page)
  await chat.goHome()
  service.script('A stone')
  await chat.send('What is the moon?')
  // A chat begun in the window also sends the default system prompt, which the stored chats above
  // do not have.
  await seeGauge(count(DEFAULT_SYSTEM_PROMPT, 'What is the moon?', 'A stone'))
})

test('the figures open beside the button to send, never over it', async () => {
  // Beside a short name the gauge comes close to the button.
  await storeChats(page, [{ ...chatOf('sea'), settings: { provider: 'orvenna', modelId: 'o1' } }])
  await new ChatPage(page).open('#/session/sea')
  await page.getByTestId('message-input').fill('Why?')
  await gauge().hover()
  await page.getByRole('menu').getByText('Total:').waitFor()
  // Asks what lies on top at the middle of the button: for `x` 800 and `width` 40 that is at 820.
  // An icon inside the button counts as the button, while an open menu over it gives false.
  const isFree = await page.getByTestId('message-send').evaluate(button => {
    const { x, y, width, height } = button.getBoundingClientRect()
    return button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
  })
  expect(isFree).toBe(true)
})
