// Where the files of a page lie that a model has written.

const RENDERABLE_CODE_LANGUAGES: ReadonlySet<string> = new Set(['html'])

/** Whether code in this language can be looked at as a page. */
export const isRenderableCodeLanguage = (language: string | undefined): boolean =>
  language !== undefined && RENDERABLE_CODE_LANGUAGES.has(language.toLowerCase())

/** Neither a place in the page nor an address elsewhere. */
export const isLocalAssetRef = (reference: string): boolean => !/^\s*($|#|\/\/|[a-z][a-z\d+.-]*:)/i.test(reference)

/** A page is written for the root of a site, which here is its own folder. What follows "?" only makes browsers load anew. */
export function resolveAssetPath(pagePath: string, reference: string): string {
  const separator = pagePath.includes('\\') ? '\\' : '/'
  const folder = pagePath.slice(0, pagePath.lastIndexOf(separator) + 1)
  return normalizePath(folder + reference.trim().replace(/^[/\\]+|[?#].*/gs, ''), separator)
}

function normalizePath(path: string, separator: '/' | '\\'): string {
  const segments: string[] = []
  for (const segment of path.split(/[/\\]+/)) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return (separator === '/' && path.startsWith('/') ? '/' : '') + segments.join(separator)
}
