// A chat as one document to be read outside the program, in Markdown or as plain text.
// A document comes in pieces: with many branches it would be longer than a text can be.
import { addresses } from '../../../shared/addresses'
import type { Message } from '../../../shared/session/message'
import type { ExportThread } from './export-threads'
import {
  collectToolCallSummaries,
  getAttachmentNames,
  stringifyDataForExport,
  type ToolCallSummary,
} from './message-data'

/** How a format writes the parts of a message. */
interface MessageLayout {
  heading(role: string): string
  text(lines: string[]): string
  toolCall(call: ToolCallSummary): string
  empty: string
  end: string
  attachments: { heading: string; bullet: string }
}

/** Each message is written once, however many branches it belongs to. */
function createMessageWriter(layout: MessageLayout): (message: Message) => string {
  const written = new Map<Message, string>()
  return message => {
    const text = written.get(message) ?? writeMessage(message, layout)
    written.set(message, text)
    return text
  }
}

function writeMessage(message: Message, layout: MessageLayout): string {
  const calls = collectToolCallSummaries(message)
  const written = [layout.heading(message.role)]
  let lines: string[] = []
  const flush = () => {
    if (lines.length) written.push(layout.text(lines))
    lines = []
  }
  for (const part of message.contentParts) {
    if (part.type === 'image') lines.push('[image]')
    else if (part.type === 'info' || (part.type === 'text' && !part.protocolOnly)) lines.push(part.text)
    else if (part.type === 'tool-call') {
      const call = calls.get(part.toolCallId)
      if (!call) continue // A later part of a call that stands there already.
      calls.delete(part.toolCallId)
      flush()
      written.push(layout.toolCall(call))
    }
  }
  flush()
  if (message.contentParts.length === 0) written.push(layout.empty)
  written.push(layout.end)
  const { heading, bullet } = layout.attachments
  const names = getAttachmentNames(message)
  if (names.length) written.push(heading, ...names.map(name => `${bullet}${name}\n`), '\n')
  return written.join('')
}

const indentMultiline = (text: string, prefix: string) => prefix + text.replace(/\r\n?|\n/g, `\n${prefix}`)

function renderToolCall({ toolName, state, args, result }: ToolCallSummary, indent: string, step: string): string {
  const section = (title: string, value: unknown) => {
    const text = stringifyDataForExport(value)
    return text ? `${indent}${step}${title}:\n${indentMultiline(text, `${indent}${step}  `)}\n` : ''
  }
  return `${indent}Tool Call: ${toolName} (state: ${state})\n${section('Args', args)}${section('Result', result)}\n`
}

// Markdown

const FENCE = '```'

const markdown: MessageLayout = {
  heading: role => `**${role}**: \n\n`,
  // A fence inside the text would end ours.
  text: lines => `${FENCE}\n${lines.join('\n').replace(/```\w*/g, '')}\n${FENCE}\n\n`,
  // As code: a picture in it would be asked for at its address, wherever the document is read, and tell what stands there.
  toolCall: call => `${indentMultiline(renderToolCall(call, '', '').trimEnd(), '    ')}\n\n`,
  empty: `${FENCE}\n\n${FENCE}\n\n`,
  end: '',
  attachments: { heading: 'Attachments:\n', bullet: '- ' },
}

/** Names come from models, too, and could hold a picture. */
const asPlainName = (name: string) => name.replace(/[\\<[]/g, '\\$&')

export function formatChatAsMarkdown(title: string, threads: readonly ExportThread[]): string[] {
  const write = createMessageWriter(markdown)
  const page = addresses.siteOrigin
  return [
    `# ${asPlainName(title)}\n\n`,
    ...threads.flatMap(({ name, messages }, index) => [
      `## ${index + 1}. ${asPlainName(name)}\n\n`,
      ...messages.map(write),
      '\n\n',
    ]),
    `${'-'.repeat(20)}\n\n`,
    `\n<a href="${page}" style="display: flex; align-items: center;">\n`,
    `<img src='${page}/icon.png' style='width: 40px; height: 40px; padding-right: 6px'>\n`,
    "<b style='font-size:30px'>ParlaneAI</b>\n</a>\n",
  ]
}

// Plain text

const plainText: MessageLayout = {
  heading: role => `▶ ${role.toUpperCase()}: \n\n`,
  text: lines => `${lines.join('\n')}\n\n`,
  toolCall: call => renderToolCall(call, '    ', '  '),
  empty: '\n\n',
  end: '\n',
  attachments: { heading: '  Attachments:\n', bullet: '    - ' },
}

export function formatChatAsTxt(title: string, threads: readonly ExportThread[]): string[] {
  const write = createMessageWriter(plainText)
  const [edge, line, end] = ['='.repeat(36), '-'.repeat(30), '='.repeat(72)]
  return [
    `${edge} [[${title}]] ${edge}`,
    ...threads.flatMap(({ name, messages }, index) => [
      `\n\n${line} [${index + 1}. ${name}] ${line}\n\n`,
      ...messages.map(write),
      '\n\n\n\n',
    ]),
    `${end}\n\nParlaneAI (${addresses.siteOrigin})`,
  ]
}
