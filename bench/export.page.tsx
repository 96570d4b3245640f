// What the benchmark of exported chats does in its page.
import { renderToStaticMarkup } from 'react-dom/server'
import { formatChatAsHtml } from '../src/renderer/ui/chat/export/html-chat'
import { Markdown } from '../src/renderer/ui/render/markdown/markdown'
import { ThemeProvider } from '../src/renderer/ui/render/theme/theme-provider'
import type { Message } from '../src/shared/session/message'
import '../src/renderer/ui/styles/index.css'

const fence = '```'
const SECTIONS = [
  'It begins with **a promise**: `load()` gives one, and [the guide](https://example.com/guide_a) says why.\n\n'.repeat(
    3,
  ),
  `- **An item** with some code\n- and *another* one\n\n${fence}ts\nexport const add = (a: number, b: number) => a + b\n${fence}\n`,
  `| Name | Value |\n|:--|--:|\n${'| alpha | 22 |\n'.repeat(5)}\n`,
]

/** No two are alike, so that nothing comes from a cache. */
const createText = (index: number) => `## Answer ${index}\n\n${SECTIONS[index % SECTIONS.length]}\nWords of ${index}.`

const benchmark = {
  async export(count: number): Promise<number> {
    const messages = Array.from(
      { length: count },
      (_, index): Message => ({
        id: String(index),
        role: index % 2 ? 'assistant' : 'user',
        contentParts: [{ type: 'text', text: createText(index) }],
      }),
    )
    const begin = performance.now()
    await formatChatAsHtml('Chat', [{ name: 'One', messages }])
    return performance.now() - begin
  },

  /** The same texts, with nothing prepared and nothing around them, one after another. */
  async render(count: number): Promise<number> {
    const begin = performance.now()
    for (let index = 0; index < count; index++) {
      renderToStaticMarkup(
        <ThemeProvider colorScheme="light" dir="ltr">
          <Markdown>{createText(index)}</Markdown>
        </ThemeProvider>,
      )
    }
    return performance.now() - begin
  },
}
export type ExportBenchmark = typeof benchmark
Object.assign(globalThis, { benchmark })
