/** Whether one of the texts contains what people look for. Upper and lower case are the same. */
export function containsText(search: string, texts: readonly (string | undefined)[]): boolean {
  const wanted = search.trim().toLowerCase()
  return texts.some(text => text?.toLowerCase().includes(wanted))
}
