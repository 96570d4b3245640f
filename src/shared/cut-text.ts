/** The beginning of a text, and never half a character: strict services refuse a whole request for half an emoji. */
export function cutText(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '')
}

/** The end of a text, in whole characters too. */
export function endOfText(text: string, length: number): string {
  return text.slice(text.length - length).replace(/^[\uDC00-\uDFFF]/, '')
}
