/** A multiple of three, so that the encoded pieces join without padding between them. */
const PIECE_LENGTH = 49_152

/** Standard base64 with padding. */
export function encodeBase64(bytes: Uint8Array): string {
  // Ten times as fast where it exists, which matters for attachments of many megabytes.
  if ('toBase64' in bytes && typeof bytes.toBase64 === 'function') return bytes.toBase64()
  let text = ''
  for (let start = 0; start < bytes.length; start += PIECE_LENGTH) {
    text += btoa(String.fromCharCode(...bytes.subarray(start, start + PIECE_LENGTH)))
  }
  return text
}

/** The text that stands in base64, as UTF-8. */
export function decodeBase64Text(base64: string): string {
  return new TextDecoder().decode(Uint8Array.from(atob(base64), character => character.charCodeAt(0)))
}
