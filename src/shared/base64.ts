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
export const decodeBase64Text = (base64: string): string => new TextDecoder().decode(decodeBase64(base64))

/** White space is left out; anything else that is no base64 fails. */
export function decodeBase64(base64: string): Uint8Array<ArrayBuffer> {
  // Here, too, it is ten times as fast.
  if ('fromBase64' in Uint8Array && typeof Uint8Array.fromBase64 === 'function') return Uint8Array.fromBase64(base64)
  return Uint8Array.from(atob(base64), character => character.charCodeAt(0))
}
