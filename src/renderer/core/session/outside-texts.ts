// What a model was given and people have not written: files, web pages, results of tools. Whoever has may have put a
// request to the model into it. So what could harm people is asked for once such a text is in the conversation.
import { ModelProviderEnum } from '../../../shared/providers/provider-records'
import { asRecord, stringField } from '../../../shared/records'
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { type SessionPromptContextSnapshot, SOUL_VIRTUAL_PATH } from '../../../shared/settings/session-settings'
import { getToolTraits } from '../tools/tools'
import { getReachableSessionMessages } from './reachable-messages'

/**
 * Whether the chat holds one, besides those that this tool gave it. In any branch and thread: a reply goes on being
 * written while people look at another one.
 */
export function holdsOutsideText(session: Session, besides?: string): boolean {
  const isOther = (part: MessageContentPart) =>
    isOutsidePart(part) && !(part.type === 'tool-call' && part.toolName === besides)
  return (
    hasPromptOfOthers(session) ||
    getReachableSessionMessages(session).some(
      message => isOutsideMessage(message) || message.contentParts.some(isOther),
    )
  )
}

/** The same for what the system prompt takes from a snapshot. A folder may come from anywhere, with an AGENTS.md in it. */
export const isToldByOthers = ({ workspaceInstructions, memories, soulIsUnread }: SessionPromptContextSnapshot) =>
  workspaceInstructions.includes('<AGENTS_MD') || soulIsUnread === true || memories.some(({ isUnread }) => isUnread)

const hasPromptOfOthers = ({ settings }: Pick<Session, 'settings'>) =>
  settings?.sessionPromptContextSnapshot !== undefined && isToldByOthers(settings.sessionPromptContextSnapshot)

/**
 * Pictures can hold texts, too, and some models search the web without telling us what they have read. What is said of a
 * failed task quotes its service.
 */
const isOutsideMessage = ({ role, files, links, contentParts, aiProvider, isToldByOthers, backgroundTask }: Message) =>
  Boolean(isToldByOthers || files?.length || links?.length || backgroundTask?.status === 'failed') ||
  (role === 'user' && contentParts.some(({ type }) => type === 'image')) ||
  (role === 'assistant' && aiProvider === ModelProviderEnum.Perplexity)

/** Also one that was written from such a text: it may hand it on when people have deleted that. */
export const isOutside = (message: Message) => isOutsideMessage(message) || message.contentParts.some(isOutsidePart)

const isOutsidePart = (part: MessageContentPart) =>
  part.type === 'tool-call' && part.result !== undefined && !tellsOnlyOfItself(part) && !readsSoul(part)

function tellsOnlyOfItself({ toolName, result }: MessageToolCallPart): boolean {
  const { tellsOnlyOfItself: tells } = getToolTraits(toolName)
  return typeof tells === 'function' ? tells(result) : tells === true
}

/** People have written it, or allowed it, unless it says otherwise. */
const readsSoul = ({ toolName, args, result }: MessageToolCallPart) =>
  toolName === 'read_file' &&
  Object.values(args ?? {}).includes(SOUL_VIRTUAL_PATH) &&
  asRecord(result)?.isUnread !== true

/**
 * Whether people have named the address, or the model had before it read a text of others: then whoever asks there tells
 * its owner nothing of the chat. An address out of such a text does, as it may name thousands, and the model chooses.
 */
export function isOwnAddress(session: Session, address: string, names = namesAddress): boolean {
  const all = getReachableSessionMessages(session)
  const firstOutside = hasPromptOfOthers(session) ? 0 : all.findIndex(isOutside)
  if (firstOutside < 0) return true
  // People may quote what the model has told them since.
  const first = all.findIndex(
    ({ contentParts, files = [], links = [] }) =>
      [...files, ...links].some(({ url }) => url !== undefined && names(url, address)) ||
      contentParts.some(part => 'text' in part && names(part.text, address)),
  )
  const namer = all[first]
  return namer !== undefined && (first < firstOutside || isOfPeople(namer))
}

const isOfPeople = ({ role, backgroundTask, isToldByOthers }: Message) =>
  role !== 'assistant' && !backgroundTask && !isToldByOthers

/** The same for a page, which may also have been found by a search, or read before: a model reads on where it was cut. */
export const isKnownPage = (session: Session, address: string): boolean =>
  isOwnAddress(session, address, namesPage) ||
  getReachableSessionMessages(session).some(({ contentParts }) =>
    contentParts.some(part => part.type === 'tool-call' && (hasRead(part, address) || hasFound(part, address))),
  )

/** Whatever stood behind a "#" may have been left out then. */
const hasRead = ({ toolName, state, args, result }: MessageToolCallPart, address: string) =>
  toolName === 'parse_link' &&
  state === 'result' &&
  stringField(asRecord(args), 'url')?.split('#', 1)[0] === address &&
  asRecord(result)?.error === undefined

function hasFound({ toolName, result }: MessageToolCallPart, address: string): boolean {
  const found = toolName === 'web_search' ? asRecord(result)?.searchResults : undefined
  return Array.isArray(found) && found.some(item => namesPage(stringField(item, 'link') ?? '', address))
}

/** Without what people leave out, and what no service hears of. */
const namesAddress = (text: string, address: string) =>
  namesWhole(text, address.replace(/^https?:\/\/(www\.)?|#.*|\/(?=#|$)/gi, '') || address)

/** The scripts of a page do hear what stands behind its "#". */
const namesPage = (text: string, address: string) =>
  address.includes('#') ? namesWhole(text, address.replace(/^https?:\/\/(www\.)?/i, '')) : namesAddress(text, address)

/** Whether the address stands there as a whole: a part of a long one would tell something by its length alone. */
function namesWhole(text: string, asked: string): boolean {
  return [...new Set([asked, decode(asked)])].some(written => {
    for (let start = text.indexOf(written); start >= 0; start = text.indexOf(written, start + 1)) {
      const end = start + written.length
      if (BEGINS.test(text.slice(Math.max(0, start - 10), start)) && ENDS.test(text.slice(end, end + 1000))) return true
    }
    return false
  })
}

const BEGINS = /(^|[^\w.@/-]|\/\/)(www\.)?$/i
/** With the signs that end a sentence. In Chinese it goes on without a space. */
const ENDS = /^\/?(#\S*)?[.,;:!?]*(?![\w%&=+$/?@~.,;:!#*-])/

function decode(address: string): string {
  try {
    return decodeURI(address)
  } catch {
    return address // a sign of percent that is meant as such
  }
}
