/** Of the files that pages are made of. */
export function getMimeType(path: string): string {
  // Only the last extension counts: "app.min.js" gives "js". A path with anything else at its end,
  // such as "page.html?v=1", gives "" and so the fallback below.
  const extension = /\.(\w+)$/.exec(path)?.[1]?.toLowerCase() ?? ''
  return MIME_TYPES.get(extension) ?? 'application/octet-stream'
}

/** As a browser wants to hear it. */
export function getContentType(path: string): string {
  const type = getMimeType(path)
  // JSON is named apart, as its type does not start with "text/"; "logo.svg" stays "image/svg+xml"
  // with no charset.
  return type.startsWith('text/') || type === 'application/json' ? `${type}; charset=utf-8` : type
}

/**
 * Keys are lower-case and without the dot, as getMimeType asks for them.
 */
const MIME_TYPES: ReadonlyMap<string, string> = new Map([
  ['html', 'text/html'],
  ['htm', 'text/html'],
  ['js', 'text/javascript'],
  ['mjs', 'text/javascript'],
  ['css', 'text/css'],
  ['json', 'application/json'],
  ['wasm', 'application/wasm'],
  ['svg', 'image/svg+xml'],
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['avif', 'image/avif'],
  ['ico', 'image/x-icon'],
  ['woff', 'font/woff'],
  ['woff2', 'font/woff2'],
  ['ttf', 'font/ttf'],
  ['otf', 'font/otf'],
])
