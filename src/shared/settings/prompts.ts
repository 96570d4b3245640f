export const DEFAULT_SYSTEM_PROMPT = 'You are a helpful assistant.'

/** The system message of a new chat, where neither the user nor an assistant preset gives one. */
export function getDefaultPrompt(): string {
  return DEFAULT_SYSTEM_PROMPT
}

/** Asks a model whether a first message calls for work mode; the reply is a JSON object. */
export const AGENT_MODE_SUGGESTION_PROMPT = `Decide whether the user's first message should be answered in agent mode.
Suggest agent mode when the work calls for any of these:
- running code, or inspecting or creating files
- local tools, a knowledge base or loading skills
- tool work in several steps
Do not suggest it for any of these:
- ordinary questions, explanation or simple advice
- writing, translation or brainstorming
- web search or current information
- role play and in-character writing, also when documents are attached as material for the role play
Write the reason in the language of the user's message, in one short sentence.
Reply with a JSON object only, with no other text: {"suggest": true or false, "reason": "..."}
The reason is an empty string when "suggest" is false.`
