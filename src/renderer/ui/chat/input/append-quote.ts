/** The quote stands in a paragraph of its own behind what is written already. */
export function appendQuote(text: string, quote: string): string {
  if (!text) return quote
  const lineBreaks = /\n{0,2}$/.exec(text)?.[0].length ?? 0
  return text + '\n'.repeat(2 - lineBreaks) + quote
}
