/*
 * Turns a conversation into a request for its own summary by appending one user message that asks
 * for it. The text of that message is the caller's prompt or, failing that, a long default that
 * names the language to write in. Both functions only build values: nothing is sent or stored, and
 * the given array stays as it was.
 */
import type { Message } from '../../../shared/session/message'

/** Asks for a briefing from which the conversation can go on without what it replaces. */
export function getDefaultCompactionPrompt(languageName: string): string {
  // The language name goes in as it is given: Deutsch yields "Write in Deutsch;", which a test
  // looks for, so a rewording there has to be made in both places.
  return `Summarize this conversation as a handoff briefing for an assistant that will continue it WITHOUT access to the full history. This is an out-of-character, meta-level request: do NOT continue the conversation or reply in character.

First determine what kind of conversation this is, then cover the matching sections with concrete detail:

If it is task-oriented (work, coding, analysis, research, tool use):
1. Goal and current state: what the user ultimately wants, and what is done, in progress or blocked right now.
2. Key decisions and conclusions, with the reasons behind them.
3. Facts learned from tool calls that are worth keeping: exact file paths, command outputs, data values, URLs, error messages.
4. Files or artifacts created or modified, and what was changed in them.
5. Next steps, in order.

If it is role-play or creative writing (stories, characters, worldbuilding):
1. Premise, setting and established world rules.
2. Characters: names, roles, personality, speech style and details established so far.
3. Plot so far: key events and revelations, in order.
4. Current scene: location, ongoing action, emotional tone, relationship dynamics.
5. Open threads: unresolved plot points, foreshadowing, and the user's stated preferences about direction and style.

For general chat or mixed conversations, cover whichever of the above apply.

Preserve exact identifiers and established names verbatim (paths, code symbols, keys, numbers, character names). Skip sections that do not apply.
Write in ${languageName}; if the conversation itself is mainly in a different language, use that language instead.
Be concise but complete. Do NOT include prefaces or meta-commentary.`
}

/** The messages with the request to summarise them. A blank prompt counts as none. */
export function summarizeConversation(messages: readonly Message[], languageName: string, prompt?: string): Message[] {
  // Trimming comes before the choice, so a blank and a line break become empty and give way to the
  // default, while " Briefly. " is sent as "Briefly."
  const text = prompt?.trim() || getDefaultCompactionPrompt(languageName)
  const id = `summary-instruction-${Date.now()}`
  return [...messages, { id, role: 'user', contentParts: [{ type: 'text', text }] }]
}
