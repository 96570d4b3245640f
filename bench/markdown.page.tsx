// What the benchmark of a growing reply does in its page.
import { useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { BlockCodeCollapsedStateProvider } from '../src/renderer/ui/render/markdown/code/collapsed-state'
import { Markdown } from '../src/renderer/ui/render/markdown/markdown'
import { ThemeProvider } from '../src/renderer/ui/render/theme/theme-provider'
import '../src/renderer/ui/styles/index.css'

/**
 * Builds Markdown texts of several shapes and draws them with the app's own component, either
 * whole or growing piece by piece. Both ways put a time stamp before and after the drawing, and
 * the tasks between the two are what the benchmark reads from its trace. The object is set on the
 * global scope, since the benchmark calls it from outside the page. Each run makes its own host
 * element and root and removes them after the second mark.
 */
const fence = '```'
const SECTIONS = [
  'It begins with **a promise**: `load()` gives one, and [the guide](https://example.com/guide_a) says why. It costs $5, ' +
    'and the sum $a^2 + b^2 = c^2$ holds. '.repeat(4),
  Array.from(
    { length: 12 },
    (_, index) => `${index + 1}. **Step ${index}.** Do it.\n   - with \`care\`\n   - and *time*`,
  ).join('\n'),
  `| Name | Value | Note |\n|:--|--:|---|\n${'| alpha | 22 | some **bold** words in a cell |\n'.repeat(15)}`,
  `${fence}ts\n${'export function add(a: number, b: number): number {\n  return a + b // the sum\n}\n\n'.repeat(12)}${fence}`,
  '> A quote with *emphasis*\n> over two lines.',
  '$$\n\\int_0^1 x^2 \\, dx = \\frac{1}{3}\n$$',
  'Words and more words that say little but take their place on the page. '.repeat(8),
]

type Shape = 'mixed' | 'one code block' | 'one list' | 'one line' | 'open marks'

/**
 * Functions, so that a text is built when its shape is asked for. The code block's fence is left
 * open, as in a reply that is still coming in.
 */
const texts: Record<Shape, () => string> = {
  mixed: () => SECTIONS.map((section, index) => `## Part ${index}\n\n${section}`).join('\n\n'),
  'one code block': () =>
    `${fence}html\n${'<section class="card"><h2>Title</h2><p>Some text</p></section>\n'.repeat(2000)}`,
  'one list': () => '- **An item** with some `code` and a few more words that make it a line long\n'.repeat(2000),
  'one line': () => 'Words and more words that say little. '.repeat(2000),
  'open marks': () => `${'*a_b[c'.repeat(2000)}\n> - `.repeat(10),
}

/** In characters: at 200 pieces a second a reply of 60 KB takes 12 seconds. */
const PIECE = 25

const benchmark = {
  /** Draws a text of this many characters that is there at once. */
  async show(shape: Shape, length: number) {
    const section = texts[shape]()
    // Repeats the section past the wanted length, then cuts: for 10,000 characters and a section
    // of 4,000, three copies make 12,000, of which 10,000 stay.
    const text = section.repeat(Math.ceil(length / section.length)).slice(0, length)
    const host = document.body.appendChild(document.createElement('div'))
    host.style.cssText = 'height: 100vh; overflow: auto'
    const root = createRoot(host)
    console.timeStamp('begin')
    root.render(
      <ThemeProvider colorScheme="light" dir="ltr">
        <BlockCodeCollapsedStateProvider>
          <Markdown uniqueId={shape}>{text}</Markdown>
        </BlockCodeCollapsedStateProvider>
      </ThemeProvider>,
    )
    // `render` may return before anything is in the document, so this looks once per frame until
    // the component has appeared.
    while (!host.querySelector('.markdown')) await new Promise(requestAnimationFrame)
    host.scrollTo({ top: host.scrollHeight })
    // The first callback comes before the scrolled view is drawn, the second one frame later, so
    // that drawing falls between the marks.
    await new Promise(requestAnimationFrame)
    await new Promise(requestAnimationFrame)
    console.timeStamp('end')
    root.unmount()
    host.remove()
  },

  /** Lets a reply of this many characters come in and follows its end, as the list of messages does. */
  async stream(shape: Shape, length: number) {
    // The blank line lets each repeat of a section start a new block instead of running on from
    // the last one.
    const section = `${texts[shape]()}\n\n`
    const text = section.repeat(Math.ceil(length / section.length)).slice(0, length)
    const host = document.body.appendChild(document.createElement('div'))
    host.style.cssText = 'height: 100vh; overflow: auto; padding: 16px'
    const root = createRoot(host)
    console.timeStamp('begin')
    // Settles when `Reply` calls `onEnd`, after the full text has been drawn.
    await new Promise<void>(done =>
      root.render(
        <ThemeProvider colorScheme="light" dir="ltr">
          <BlockCodeCollapsedStateProvider defaultCollapsed>
            <Reply text={text} onDraw={() => host.scrollTo({ top: host.scrollHeight })} onEnd={done} />
          </BlockCodeCollapsedStateProvider>
        </ThemeProvider>,
      ),
    )
    console.timeStamp('end')
    await new Promise(resolve => setTimeout(resolve)) // what follows is not a part of it
    root.unmount()
    host.remove()
  },
}
export type MarkdownBenchmark = typeof benchmark
Object.assign(globalThis, { benchmark })

/**
 * Shows a growing start of the text. A reply of 60,000 characters takes 2,400 steps of 25, and
 * each step is a render of its own.
 */
function Reply({ text, onDraw, onEnd }: { text: string; onDraw(): void; onEnd(): void }) {
  const [length, setLength] = useState(0)
  // The length may pass the end, as `slice` stops there: a text of 30 characters goes from 0 to 25
  // to 50 and is then complete.
  const isComplete = length >= text.length
  // Without a list of dependencies this runs after every render: it scrolls, then sets the one
  // timer that leads to the next render. Once complete, the timer calls `onEnd` and changes no
  // state, so the chain stops.
  useEffect(() => {
    onDraw()
    const timer = setTimeout(() => (isComplete ? onEnd() : setLength(length + PIECE)), 5)
    return () => clearTimeout(timer)
  })
  // The id comes from the full text, so it stays the same while the shown part grows.
  return (
    <Markdown uniqueId={text.slice(0, 10) + text.length} generating={!isComplete}>
      {text.slice(0, length)}
    </Markdown>
  )
}
