/** What the first bytes of a picture say. SVG is text, and known by its name alone. */
export function mediaTypeFromMagicBytes(bytes: Uint8Array): string | undefined {
  // Twelve bytes reach to the end of WEBP, the longest signature. Anything shorter stays unknown,
  // even with a matching start.
  if (bytes.length < 12) return undefined
  // One character for each byte, with the same code, so patterns can name bytes as \xff.
  const start = String.fromCharCode(...bytes.subarray(0, 12))
  return SIGNATURES.find(([signature]) => signature.test(start))?.[1]
}

const SIGNATURES = [
  [/^\x89PNG/, 'image/png'],
  [/^\xff\xd8\xff/, 'image/jpeg'],
  [/^GIF8/, 'image/gif'],
  [/^RIFF.{4}WEBP/s, 'image/webp'],
  [/^BM/, 'image/bmp'],
] as const

export function mediaTypeFromExtension(path: string): string | undefined {
  // For a.b/README this finds "b/readme", which the table lacks, so a dot in a folder's name does
  // no harm.
  const extension = /\.([^.]*)$/.exec(path)?.[1]?.toLowerCase()
  return extension === undefined ? undefined : IMAGE_MEDIA_TYPES.get(extension)
}

const IMAGE_MEDIA_TYPES: ReadonlyMap<string, string> = new Map([
  ['png', 'image/png'],
  ['jpg', 'image/jpeg'],
  ['jpeg', 'image/jpeg'],
  ['gif', 'image/gif'],
  ['webp', 'image/webp'],
  ['bmp', 'image/bmp'],
  ['svg', 'image/svg+xml'],
])
