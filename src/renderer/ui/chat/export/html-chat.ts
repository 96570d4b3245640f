// A chat as one page that any browser opens, without a network. It comes in pieces, as it can outgrow the longest text.
import type { Message } from '../../../../shared/session/message'
import type { ExportThread } from '../../../core/export/export-threads'
import { createReachableMessageTraversal, getFork, type MessageForks } from '../../../core/session/reachable-messages'
import { renderHtmlDocument } from './html-document'
import { escapeHtml, renderMessageHtml } from './html-message'
import interactivePage from './interactive-page.js?raw'

/** The threads one after another. */
export async function formatChatAsHtml(
  title: string,
  threads: readonly ExportThread[],
  sessionId?: string,
): Promise<string[]> {
  const body: string[] = []
  for (const [index, { name, messages }] of threads.entries()) {
    body.push(`<h2>${index + 1}. ${escapeHtml(name)}</h2>`)
    for (const message of messages) body.push(await renderInTurn(message, sessionId))
    body.push('<hr>')
  }
  return renderHtmlDocument(title, body)
}

/** The same, with every branch: people step through the alternatives of a reply as in the chat itself. */
export async function formatChatAsInteractiveHtml(
  title: string,
  threads: readonly ExportThread[],
  forks: MessageForks,
  sessionId?: string,
): Promise<string[]> {
  const data = collectInteractiveHtmlData(threads, forks)
  const messages: string[] = []
  for (const message of data.messages) {
    const { id, isSummary = false } = message
    messages.push(serializeHtmlJson({ id, html: await renderInTurn(message, sessionId), isSummary }))
  }
  const toIds = (list: readonly Message[]) => list.map(({ id }) => id)
  const shownThreads = threads.map(({ name, messages }) => ({ name, messages: toIds(messages) }))
  return renderHtmlDocument(
    title,
    [
      '<div id="parlane-export-root"></div>\n<script id="parlane-export-data" type="application/json">',
      '{"messages":[',
      ...messages.flatMap((message, index) => (index ? [',', message] : message)),
      `],"forks":${serializeHtmlJson(data.forks)},"threads":${serializeHtmlJson(shownThreads)}}</script>`,
    ],
    `<script>\n${interactivePage}</script>`,
  )
}

/** The page stays usable while a long chat is written. */
async function renderInTurn(message: Message, sessionId?: string): Promise<string> {
  await scheduler.postTask(() => {})
  return renderMessageHtml(message, sessionId)
}

interface ExportedFork {
  id: string
  position: number
  lists: { id: string; messages: string[] }[]
}

/** Every message once, and every fork, in the order in which a reader can come to them. */
export function collectInteractiveHtmlData(threads: readonly ExportThread[], messageForks: MessageForks) {
  const { messages, seenMessageIds, visitedForkIds } = createReachableMessageTraversal()
  const forks: ExportedFork[] = []
  const walk = (list: readonly Message[]) => {
    for (const message of list) {
      if (!seenMessageIds.has(message.id)) messages.push(message)
      seenMessageIds.add(message.id)
      const fork = getFork(messageForks, message.id)
      if (!fork || visitedForkIds.has(message.id)) continue
      visitedForkIds.add(message.id)
      const lists = fork.lists.map(({ id, messages }) => ({ id, messages: messages.map(({ id }) => id) }))
      forks.push({ id: message.id, position: fork.position, lists })
      for (const branch of fork.lists) walk(branch.messages)
    }
  }
  for (const { messages } of threads) walk(messages)
  return { messages, forks }
}

/** JSON that can end no script element. */
export const serializeHtmlJson = (value: unknown) =>
  JSON.stringify(value).replace(
    /[<>&\u2028\u2029]/g,
    character => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )
