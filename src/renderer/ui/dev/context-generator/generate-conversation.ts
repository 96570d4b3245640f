// Conversations of placeholder text, as long as a test needs them.
import { randomInt, sample } from 'es-toolkit'
import { countTokens } from 'gpt-tokenizer/encoding/cl100k_base'
import type { Message } from '../../../../shared/session/message'

/** Lines of a message. */
export const MESSAGE_LENGTH_PRESETS = {
  short: { label: 'Short (1-3 lines)', min: 1, max: 3 },
  medium: { label: 'Medium (3-8 lines)', min: 3, max: 8 },
  long: { label: 'Long (8-20 lines)', min: 8, max: 20 },
  mixed: { label: 'Mixed (1-20 lines)', min: 1, max: 20 },
} as const

export type MessageLength = keyof typeof MESSAGE_LENGTH_PRESETS

/**
 * The count travels with the message while it is on the page; stripEstimatedTokens takes it off
 * before a chat is stored.
 */
export type FakeMessage = Message & { estimatedTokens: number }

/**
 * Bounds the loop when a target is far beyond what the messages can reach. The system prompt
 * counts towards it.
 */
const MOST_MESSAGES = 10_000

/** The system prompt comes in addition. */
export function generateConversation(
  messageCount: number,
  length: MessageLength,
  includeSystemPrompt: boolean,
): FakeMessage[] {
  const messages = Array.from({ length: messageCount }, (_, index) => generateFakeMessage(roleOf(index), length))
  return includeSystemPrompt ? [generateSystemPrompt(), ...messages] : messages
}

/** Ends with the message that reaches the target, or at 10,000 messages. */
export function generateToTargetTokens(
  targetTokens: number,
  length: MessageLength,
  includeSystemPrompt: boolean,
): FakeMessage[] {
  const messages = includeSystemPrompt ? [generateSystemPrompt()] : []
  // The system prompt's tokens count towards the target, so a small target can be met before the
  // loop starts.
  let total = sumTokens(messages)
  // The index is counted apart from messages.length, so the first message after a system prompt is
  // still the user's.
  for (let index = 0; total < targetTokens && messages.length < MOST_MESSAGES; index++) {
    const message = generateFakeMessage(roleOf(index), length)
    messages.push(message)
    total += message.estimatedTokens
  }
  return messages
}

export const sumTokens = (messages: readonly FakeMessage[]) =>
  messages.reduce((sum, { estimatedTokens }) => sum + estimatedTokens, 0)

/**
 * Makes new objects without the count; the messages passed in keep theirs.
 */
export const stripEstimatedTokens = (messages: readonly FakeMessage[]): Message[] =>
  messages.map(({ estimatedTokens: _, ...message }) => message)

export function generateFakeMessage(role: Message['role'], length: MessageLength): FakeMessage {
  const { min, max } = MESSAGE_LENGTH_PRESETS[length]
  // Sentences hold no line breaks, so the number of sentences is the number of lines.
  return createFakeMessage(role, makeSentences(min, max).join('\n'))
}

const generateSystemPrompt = () => createFakeMessage('system', makeSentences(2, 5).join(' '))

/**
 * Even places are the user's, so a conversation begins with the user and an odd number of messages
 * ends with one.
 */
const roleOf = (index: number) => (index % 2 === 0 ? 'user' : 'assistant')

/** What frames each message in a request. */
const MESSAGE_TOKENS = 3

function createFakeMessage(role: Message['role'], text: string): FakeMessage {
  // The role is counted along with the text: a one-token role and a 20-token text make 3 + 1 + 20
  // = 24.
  const estimatedTokens = MESSAGE_TOKENS + countTokens(role) + countTokens(text)
  return { id: crypto.randomUUID(), role, contentParts: [{ type: 'text', text }], estimatedTokens }
}

/**
 * Split at any run of white space, because the text has line breaks and indents that would
 * otherwise end up in the words.
 */
const WORDS =
  `lorem ipsum dolor sit amet consectetur adipiscing elit sed do eiusmod tempor incididunt ut labore et dolore magna
  aliqua enim ad minim veniam quis nostrud exercitation ullamco laboris nisi aliquip ex ea commodo consequat duis aute irure
  in reprehenderit voluptate velit esse cillum eu fugiat nulla pariatur excepteur sint occaecat cupidatat non proident sunt
  culpa qui officia deserunt mollit anim id est laborum`.split(/\s+/)

/**
 * randomInt leaves out its upper bound, hence the + 1: for 'short' it draws from 1 up to but not
 * including 4, so 1, 2 or 3.
 */
const makeSentences = (min: number, max: number) => Array.from({ length: randomInt(min, max + 1) }, makeSentence)

function makeSentence(): string {
  // Gives 5 to 15 words, as 16 is left out. Words are drawn independently and may repeat.
  const text = Array.from({ length: randomInt(5, 16) }, () => sample(WORDS)).join(' ')
  return `${text.charAt(0).toUpperCase()}${text.slice(1)}.`
}
