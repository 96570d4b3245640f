import { findAddedText } from '../../core/session/added-text'

/** What was typed into a text since it was submitted. Where the submitted words themselves were changed, all of it. */
export function withoutSubmitted(text: string, submitted: string): string {
  const { added, replaced } = findAddedText(submitted, text)
  return added && replaced ? text : added
}
