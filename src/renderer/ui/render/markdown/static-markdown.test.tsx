/*
 * Renders Markdown to a string, where React runs no effects, so whatever waits for one would be
 * missing from the file for good. The tests therefore look for finished output: formulas, complete
 * code, and the source of drawings.
 */
import { MantineProvider } from '@mantine/core'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { BlockCodeCollapsedStateProvider } from './code/collapsed-state'
import { Markdown } from './markdown'

test('a text can be written to a file as HTML, with all of its code', () => {
  const text = `**Bold**, $x$\n\n- [x] done\n\n\`\`\`ts\n${'a < b\n'.repeat(50)}\`\`\``
  const html = renderToStaticMarkup(
    <MantineProvider>
      <BlockCodeCollapsedStateProvider>
        <Markdown uniqueId="exported" hiddenCodeActions forceColorScheme="dark">
          {text}
        </Markdown>
      </BlockCodeCollapsedStateProvider>
    </MantineProvider>,
  )
  expect(html).toContain('<strong>Bold</strong>')
  expect(html).toContain('class="katex"')
  // One match for each line of code: a line left out, or split by markup within these words, would
  // change the count.
  expect(html.match(/a &lt; b/g)).toHaveLength(50)
  expect(html).not.toContain('<button')
})

test('a text as long as a book is written to a file without anything that waits to be drawn', () => {
  // About 520,000 characters, enough for many sections. One that still waited would show its stars
  // as written, and the counts below would fall short of 600.
  const text = `**Bold**, $x$. ${'Many plain words. '.repeat(50)}\n\n`.repeat(600)
  const html = renderToStaticMarkup(
    <MantineProvider>
      <Markdown uniqueId="book">{text}</Markdown>
    </MantineProvider>,
  )
  expect(html.match(/<strong>Bold/g)).toHaveLength(600)
  expect(html.match(/class="katex"/g)).toHaveLength(600)
})

test('drawings that took too long leave their code in a file, where they would be waited for in vain', () => {
  const html = renderToStaticMarkup(
    <MantineProvider>
      <Markdown>{'```mermaid\nflowchart LR\n  A --> B\n```\n\n```svg\n<svg/>\n```'}</Markdown>
    </MantineProvider>,
  )
  // No time has passed here: the message has to stand in the first and only render, together with
  // the code.
  expect(html).toContain('The diagram takes too long to draw.')
  expect(html).toContain('A --&gt; B')
  expect(html).toContain('&lt;svg/&gt;')
  expect(html).not.toContain('Loading')
})
