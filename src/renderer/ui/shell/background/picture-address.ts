const SAFE = /^(https?:|data:image\/|blob:)/i

/** The address as a value for the style sheet; nothing for one that could be more than a picture. */
export function toCssPicture(address: string): string | undefined {
  if (!SAFE.test(address)) return undefined
  // What could end the text early is written as in any address.
  return `url("${address.replace(/["\\\s]/g, encodeURIComponent)}")`
}
