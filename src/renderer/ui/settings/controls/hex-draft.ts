/** What a field for a colour holds while somebody types: "#" and at most six hexadecimal digits. */
export function normalizeHexDraft(text: string): string {
  return `#${text.replace(/[^0-9a-f]/gi, '').slice(0, 6)}`
}
