/*
 * Wraps pieces of a body in a complete page with its style sheets inline. Formula styles join them
 * only where the body seems to hold a formula, since their fonts are embedded as base64 and make
 * the page much larger. The title is escaped here, but `body` and `trailing` go in as they are and
 * must already be HTML.
 */
import { addresses } from '../../../../shared/addresses'
import { encodeBase64 } from '../../../../shared/base64'
import codeStyle from '../../render/markdown/code/code.css?inline'
import diagramStyle from '../../render/markdown/diagrams/diagrams.css?inline'
import formulaStyle from '../../render/markdown/formula.css?inline'
import markdownStyle from '../../render/markdown/markdown.css?inline'
import tokens from '../../styles/tokens.css?inline'
import pageStyle from './exported-page.css?inline'
import { escapeHtml } from './html-message'

/** The whole page, with everything that it needs. `trailing` stands at its end. */
export async function renderHtmlDocument(title: string, body: readonly string[], trailing = ''): Promise<string[]> {
  // Also works for the interactive page, whose messages are JSON: its escaping leaves this word
  // whole. A text that merely mentions the word costs some size and nothing else.
  const hasFormulas = body.some(piece => piece.includes('katex'))
  const styles = [tokens, markdownStyle, codeStyle, diagramStyle, pageStyle]
  if (hasFormulas) styles.push(await embedFonts(formulaStyle))
  const site = escapeHtml(addresses.siteOrigin)
  return [
    '<!DOCTYPE html>\n<html lang="">\n<head>\n<meta charset="utf-8">\n',
    '<meta name="viewport" content="width=device-width, initial-scale=1">\n',
    `<title>${escapeHtml(title)}</title>\n<style>\n${styles.join('\n')}\n</style>\n</head>\n<body>\n<main>\n`,
    `<h1>${escapeHtml(title)}</h1>\n<hr>\n`,
    ...body,
    `\n<footer><a href="${site}" target="_blank" rel="noreferrer"><b>ParlaneAI</b> ${site}</a></footer>\n</main>\n`,
    trailing,
    '\n</body>\n</html>\n',
  ]
}

/** Each font in its most compact form, as a part of the style sheet. */
async function embedFonts(style: string): Promise<string> {
  // The set has each font fetched once, however many rules name it.
  const fonts = [...new Set([...style.matchAll(FONT)].map(([, address = '']) => address))]
  const embedded = new Map(
    await Promise.all(fonts.map(async address => [address, await readAsDataUrl(address)] as const)),
  )
  // The other formats go first, as their addresses would lead out of the page. `url(a.woff2)
  // format("woff2"), url(a.woff) format("woff")` keeps its first half, whose address then becomes
  // a data URL.
  return style
    .replace(/,\s*url\([^)]*\)\s*format\((["']?)(?:woff|truetype)\1\)/g, '')
    .replace(FONT, (_, address) => `url(${embedded.get(address)})`)
}

/**
 * `matchAll` throws without the global flag. The group holds the address without its quotes, and
 * that is the key under which the embedded font is found.
 */
const FONT = /url\(["']?([^"')]+\.woff2)["']?\)/g

async function readAsDataUrl(address: string): Promise<string> {
  const bytes = new Uint8Array(await (await fetch(address)).arrayBuffer())
  return `data:font/woff2;base64,${encodeBase64(bytes)}`
}
