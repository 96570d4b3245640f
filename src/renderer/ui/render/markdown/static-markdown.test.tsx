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
  expect(html.match(/a &lt; b/g)).toHaveLength(50)
  expect(html).not.toContain('<button')
})
