/** Colours code beside the page: the first lines of a language alone can take half a second. */
import { createHighlighterCore, type ThemedToken } from 'shiki/core'
import { createOnigurumaEngine } from 'shiki/engine/oniguruma'
import { findGrammar } from './grammars'

export type HighlightTheme = 'one-dark-pro' | 'one-light'

export interface HighlightRequest {
  language: string
  /** Without it the language is only made ready. */
  block?: { code: string; theme: HighlightTheme }
}

/** The lines as markup, or nothing when there is nothing to colour. */
export type HighlightReply = string | undefined

const highlighter = createHighlighterCore({
  themes: [import('shiki/themes/one-dark-pro.mjs'), import('shiki/themes/one-light.mjs')],
  langs: [],
  engine: createOnigurumaEngine(import('shiki/wasm')),
})

self.addEventListener('message', async ({ data }: MessageEvent<HighlightRequest>) => {
  const reply: HighlightReply = await highlight(data).catch(error => {
    console.warn(`Cannot colour code in "${data.language}"`, error)
    return undefined
  })
  self.postMessage(reply)
})

async function highlight({ language, block }: HighlightRequest): Promise<HighlightReply> {
  const grammar = await findGrammar(language)?.()
  const lang = grammar?.default.at(-1)?.name
  if (!grammar || !lang) return undefined
  const { loadLanguage, codeToTokens } = await highlighter
  await loadLanguage(grammar.default)
  if (!block) return undefined
  // The highlighter's own limit would stop in the middle of a line while a grammar warms up, without saying so.
  const { tokens, fg } = codeToTokens(block.code, { lang, theme: block.theme, tokenizeTimeLimit: 0 })
  return tokens.map(line => `<span class="line">${toMarkup(line, fg)}</span>`).join('\n')
}

/** Neighbours of one colour share an element, and the text colour needs none: less than half of the markup is left. */
function toMarkup(tokens: ThemedToken[], textColor: string | undefined): string {
  let markup = ''
  let open = ''
  for (const { content, color = '', fontStyle = 0 } of tokens) {
    const readable = color === textColor ? '' : `color:${readableColors[color.toLowerCase()] ?? color}`
    const style = fontStyle > 0 && fontStyle & ITALIC ? `${readable};font-style:italic` : readable
    if (style !== open && content.trim()) {
      markup += `${open && '</span>'}${style && `<span style="${style}">`}`
      open = style
    }
    markup += content.replace(/[&<>]/g, escapeCharacter)
  }
  return markup + (open && '</span>')
}

const ITALIC = 1

const escapeCharacter = (character: string) => `&#${character.charCodeAt(0)};`

/** The themes' colours that are too pale to read on the program's backgrounds, as near to them as can be read. */
const readableColors: Record<string, string> = {
  '#a0a1a7': '#6c6c72',
  '#c18401': '#9b6000',
  '#4078f2': '#2f65dd',
  '#986801': '#936300',
  '#0184bc': '#0073aa',
  '#e45649': '#c63a30',
  '#50a14f': '#2a7d2c',
  '#e06c75': '#e7727b',
  '#5c6370': '#8e96a4',
  '#f44747': '#ff5f5c',
  '#7f848e': '#9196a0',
  '#be5046': '#e67468',
}
