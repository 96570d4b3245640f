/** Fails for bytes that are no UTF-8: written back, they would be others. */
export function decodeUtf8Text(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes)
  } catch {
    throw new Error('File is not UTF-8 text')
  }
}
