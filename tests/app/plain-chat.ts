// What a person does and sees on the plain chat page.
import type { Page } from 'playwright'
import { until } from './desktop'

export interface ShownMessage {
  role: string
  text: string
  generating: boolean
  /** How it ended, and what went wrong. */
  note: string
}

export interface ShownChat {
  /** "ready", "generating", "stopping" or "failed". */
  status: string
  messages: ShownMessage[]
}

export class PlainChatPage {
  constructor(readonly page: Page) {
    // Whatever is done next comes after it, and fails by itself when the program is gone.
    page.evaluate(() => location.assign('#/dev/plain-chat')).catch(() => {})
  }

  /** Acts in the page itself, so that nothing has to hold still. */
  press(button: string, place = -1): Promise<void> {
    return this.page.evaluate(
      ([name, index]) => {
        const buttons = [...document.querySelectorAll('button')].filter(element => element.textContent === name)
        buttons.at(index)?.click()
      },
      [button, place] as const,
    )
  }

  async startChat(): Promise<void> {
    await this.page.getByRole('button', { name: 'Start a chat' }).click()
    await this.see(({ messages }) => messages.length === 1)
  }

  async write(text: string): Promise<void> {
    await this.page.getByLabel('Message', { exact: true }).fill(text)
  }

  async send(text: string): Promise<void> {
    await this.write(text)
    await this.press('Send')
  }

  read(): Promise<ShownChat> {
    return this.page.evaluate(() => ({
      status: document.querySelector('output')?.textContent ?? '',
      messages: [...document.querySelectorAll('article')].map(element => ({
        role: element.ariaLabel ?? '',
        text: element.querySelector('[data-text]')?.textContent ?? '',
        generating: element.dataset.generating === 'true',
        note: element.querySelector('small')?.textContent ?? '',
      })),
    }))
  }

  /** Waits until the chat looks as described, and gives what it then shows. */
  see(isExpected: (chat: ShownChat) => boolean): Promise<ShownChat> {
    return until(async () => {
      const chat = await this.read()
      return isExpected(chat) ? chat : null
    })
  }

  /** Waits until nothing is being written. */
  settle(): Promise<ShownChat> {
    return this.see(
      ({ status, messages }) =>
        status === 'ready' && messages.length > 0 && !messages.some(({ generating }) => generating),
    )
  }
}
