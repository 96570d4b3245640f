/** The lines between the two "---" at the top of a text, and what comes after them. */
export function splitFrontMatter(text: string): { frontMatter: string; body: string } {
  const found = /^\uFEFF?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??---[ \t]*(?:\r?\n|$)/.exec(text)
  return found ? { frontMatter: found[1] ?? '', body: text.slice(found[0].length) } : { frontMatter: '', body: text }
}
