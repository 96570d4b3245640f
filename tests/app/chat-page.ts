// What a person does and sees on the page of a chat.
import type { Page } from 'playwright'
import { until } from './desktop'

export interface ShownMessage {
  role: string
  text: string
  generating: boolean
}

/** From now on new chats answer and do no work. Only such chats have threads. */
export const preferPlainChats = (page: Page) =>
  rememberChoices(page, { agentModeLastSelected: 'off', agentModeSmartSwitchingDefault: false })

/** As if people had chosen this on the screen before. The page that is left may write its own choice over it. */
export async function rememberChoices(page: Page, choices: Record<string, unknown>): Promise<void> {
  await page.waitForLoadState() // A page that has just begun would pass for the one that is loaded anew.
  for (let isKept = false; !isKept; ) {
    const loaded = page.waitForEvent('load')
    await page.evaluate(choices => {
      const { state } = JSON.parse(localStorage.getItem('ui-store') ?? '{}')
      localStorage.setItem('ui-store', JSON.stringify({ state: { ...state, ...choices }, version: 0 }))
      location.reload()
    }, choices)
    await loaded
    isKept = await page.evaluate(choices => {
      const { state } = JSON.parse(localStorage.getItem('ui-store') ?? '{}')
      return Object.entries(choices).every(([name, value]) => state?.[name] === value)
    }, choices)
  }
}

export class ChatPage {
  constructor(readonly page: Page) {}

  /** The next message begins a new chat. */
  async goHome(): Promise<void> {
    await this.page.evaluate(() => location.assign('#/'))
    await this.page.getByTestId('message-item').first().waitFor({ state: 'detached' })
  }

  /** The chat that is open, to come back to. */
  getAddress(): Promise<string> {
    return this.page.evaluate(() => location.hash)
  }

  async open(address: string): Promise<void> {
    await this.page.getByTestId('message-input').waitFor()
    await this.page.evaluate(hash => location.assign(hash), address)
    await this.see(messages => messages.length > 0)
  }

  async send(text: string): Promise<void> {
    await this.page.getByTestId('message-input').fill(text)
    await this.page.getByTestId('message-input').press('Enter')
  }

  /** Presses the button where there is one, the first of several unless told otherwise, and does not wait for it. */
  press(testId: string, index = 0): Promise<void> {
    return this.page.evaluate(
      ([name, index]) => document.querySelectorAll<HTMLElement>(`[data-testid="${name}"]`)[index]?.click(),
      [testId, index] as const,
    )
  }

  read(): Promise<ShownMessage[]> {
    return this.page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>('[data-testid="message-item"]')].map(item => ({
        role: item.dataset.messageRole ?? '',
        text: item.querySelector('[data-testid="message-content"]')?.textContent?.trim() ?? '',
        generating: item.ariaBusy === 'true',
      })),
    )
  }

  /** Waits until the messages are as described. */
  see(isExpected: (messages: ShownMessage[]) => boolean): Promise<ShownMessage[]> {
    return until(async () => {
      const messages = await this.read()
      return isExpected(messages) ? messages : null
    })
  }
}
