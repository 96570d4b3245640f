import { drawPicture } from './draw-picture'
import type { AskedFor, Ending } from './wire-formats/wire-format'

/** What the service does for one request: a text, steps, or a refusal before the first word. */
export type Reply = string | Step[] | ScriptedReply | Refusal

export interface ScriptedReply {
  steps: Step[]
  /** Milliseconds between two pieces. */
  pace?: number
  ending?: Partial<Ending>
}

export interface Refusal {
  status: number
  /** Text goes out as a page of HTML, everything else as JSON; without a body, the format's own error record. */
  body?: unknown
  headers?: Record<string, string>
}

/**
 * A text is sent in pieces of a word each, a list piece by piece. A pause takes milliseconds, or until something is done. `raw` goes out as it is. 'stall' sends nothing more
 * and keeps the connection, 'break' cuts it, 'end' closes the answer without its usual ending. As the first step they
 * act before any header.
 */
export type Step =
  | { text: string | string[] }
  | { reasoning: string | string[] }
  | { toolCall: string; input?: unknown; id?: string }
  | { picture: string; mediaType?: string }
  | { pause: number | Promise<unknown> }
  | { raw: string }
  | { error: string; status?: number }
  | 'stall'
  | 'break'
  | 'end'

/** Answers as a model would, so that somebody who tries the program sees everything it can draw. */
export function friendlyReply(asked: AskedFor): Reply {
  const own = answerProgram(asked)
  if (own) return own
  const { modelId, toolNames } = asked
  const { messages, question } = readConversation(asked)
  const last = messages.at(-1)
  if (last?.role === 'tool') return `The tool answered:\n\n\`\`\`\n${last.text.slice(0, 2000)}\n\`\`\``

  if (question.startsWith('[Automated Parlane background-task notification]')) {
    return /"status":"failed"/.test(question) ? 'That did not work out.' : 'Your pictures are there.'
  }

  // "call web_search {"query":"tides"}" makes the model use that tool.
  const call = /^call ([\w-]+)\s*(\{.*\})?$/s.exec(question)
  if (call?.[1] && toolNames.includes(call[1])) {
    return [{ text: `I'll use ${call[1]}.` }, { toolCall: call[1], input: call[2] ?? '{}' }]
  }

  if (/gemini.*image/.test(modelId)) return [{ picture: drawPicture(question) }]
  const answer: Step = { text: friendlyText(question, last?.pictures ?? 0) }
  const thinks = /deepseek|reason|think/i.test(modelId)
  const thought = 'The question asks for an example. I show a little of everything, then say what I was asked.'
  return { steps: thinks ? [{ reasoning: thought }, answer] : [answer], pace: 12 }
}

function readConversation(asked: AskedFor) {
  // Notes of the program to the model, such as the time, are no questions.
  const messages = asked.messages
    .map(message => ({
      ...message,
      text: message.text.replace(/<system-reminder>.*?<\/system-reminder>/gs, '').trim(),
    }))
    .filter(({ role, text, pictures }) => role !== 'user' || text || pictures)
  return { messages, question: messages.findLast(({ role }) => role === 'user')?.text ?? '' }
}

/** Answers what the program itself asks beside the chat: names, summaries and decisions that it reads as JSON. */
export function answerProgram(asked: AskedFor): string | undefined {
  const { messages, question } = readConversation(asked)
  if (question.includes('give this conversation a name')) {
    const topic = /```\s*(?:\[image\]\s*)*([^\n]+)/.exec(question)?.[1] ?? 'A chat'
    return topic.split(/\s+/).slice(0, 6).join(' ')
  }
  if (question.startsWith('Summarize this conversation')) {
    const asked = messages.filter(({ role, text }) => role === 'user' && text !== question)
    return `The user asked, in this order:\n\n${asked.map(({ text }) => `- ${text.slice(0, 100)}`).join('\n')}`
  }
  const instructions = messages.map(({ text }) => text).join('\n')
  if (!instructions.includes('JSON')) return undefined
  if (question.includes('User message:') && instructions.includes('suggest')) {
    const suggest = /agent/i.test(question.split('User message:').at(-1) ?? '')
    return JSON.stringify({ suggest, reason: suggest ? 'You asked for an agent.' : '' })
  }
  return instructions.includes('MUST answer with a JSON object') ? '{"action": "proceed"}' : undefined
}

const friendlyText = (question: string, pictures: number) => `You asked:

> ${question.trim().slice(0, 500).replaceAll('\n', '\n> ') || '(nothing)'}
${pictures ? `\nI also got ${pictures === 1 ? 'a picture' : `${pictures} pictures`}.\n` : ''}
I'm a **stand-in** that runs on this machine, so here is a little of everything.

\`\`\`ts
export const greet = (name: string) => \`Hello, \${name}!\`
\`\`\`

| Shape | Area |
|---|---|
| square | $a^2$ |
| circle | $\\pi r^2$ |

And a formula on its own line:

$$\\int_0^1 x^2 \\, dx = \\frac{1}{3}$$
`
