/** What was typed into a text since it was submitted. Where the submitted words themselves were changed, all of it. */
export function withoutSubmitted(text: string, submitted: string): string {
  let start = 0
  while (start < submitted.length && text[start] === submitted[start]) start++
  let end = 0
  while (end < submitted.length - start && text.at(-1 - end) === submitted.at(-1 - end)) end++
  const added = text.slice(start, Math.max(start, text.length - end))
  return added && start + end < submitted.length ? text : added
}
