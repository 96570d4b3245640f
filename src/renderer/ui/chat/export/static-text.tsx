/*
 * Renders Markdown to static HTML in up to two passes. During the first, `missing` collects
 * functions for results that aren't there yet; these run together, and if one yields something,
 * the text is rendered again with the results at hand.
 */
import { MantineProvider } from '@mantine/core'
import { renderToStaticMarkup } from 'react-dom/server'
import { Markdown } from '../../render/markdown/markdown'
import { MissingResults } from '../../render/markdown/use-made'

/** A text of a message as HTML, with everything that a page would only draw later. */
export async function renderText(text: string, sessionId?: string): Promise<string> {
  const missing: (() => Promise<unknown>)[] = []
  const html = render(text, sessionId, missing)
  const made = await Promise.all(missing.map(make => make()))
  // The list of the second pass is read by nobody, so there is no third. If everything yields
  // undefined, the first HTML stands.
  return made.some(result => result !== undefined) ? render(text, sessionId, []) : html
}

function render(text: string, sessionId: string | undefined, missing: (() => Promise<unknown>)[]): string {
  return renderToStaticMarkup(
    <MantineProvider forceColorScheme="light" withCssVariables={false} withGlobalClasses={false}>
      <MissingResults value={missing}>
        <Markdown sessionId={sessionId} hiddenCodeActions forceColorScheme="dark">
          {text}
        </Markdown>
      </MissingResults>
    </MantineProvider>,
  )
}
