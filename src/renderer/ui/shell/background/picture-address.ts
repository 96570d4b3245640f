/** Others may have written it: it is asked for, and goes into the page's style. */
export function isPictureAddress(address: string): boolean {
  return /^(https?:|data:image\/|blob:)/i.test(address)
}

/** The address as a value for the style sheet. What could end the text early is written as in any address. */
export function toCssPicture(address: string): string {
  return `url("${address.replace(/["\\\s]/g, encodeURIComponent)}")`
}
