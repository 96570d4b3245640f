// What a model was given and people have not written: files, web pages, results of tools. Whoever has may have put a
// request to the model into it. So what could harm people is asked for once such a text is in the conversation.
import { ModelProviderEnum } from '../../../shared/providers/provider-records'
import { asRecord } from '../../../shared/records'
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { SOUL_VIRTUAL_PATH } from '../../../shared/settings/session-settings'
import { getToolTraits } from '../tools/tools'
import { getReachableSessionMessages } from './reachable-messages'

/** Whether the model has read one in the current thread, besides those that this tool gave it. */
export function holdsOutsideText(session: Pick<Session, 'messages' | 'settings'>, besides?: string): boolean {
  const isOther = (part: MessageContentPart) =>
    isOutsidePart(part) && !(part.type === 'tool-call' && part.toolName === besides)
  return (
    hasFolderInstructions(session) ||
    session.messages.some(message => isOutsideMessage(message) || message.contentParts.some(isOther))
  )
}

/** A folder may come from anywhere, with an AGENTS.md in it. */
const hasFolderInstructions = ({ settings }: Pick<Session, 'settings'>) =>
  Boolean(settings?.sessionPromptContextSnapshot?.workspaceInstructions.includes('<AGENTS_MD'))

/** Pictures can hold texts, too, and some models search the web without telling us what they have read. */
const isOutsideMessage = ({ role, files, links, contentParts, aiProvider }: Message) =>
  Boolean(files?.length || links?.length) ||
  (role === 'user' && contentParts.some(({ type }) => type === 'image')) ||
  (role === 'assistant' && aiProvider === ModelProviderEnum.Perplexity)

const isOutside = (message: Message) => isOutsideMessage(message) || message.contentParts.some(isOutsidePart)

const isOutsidePart = (part: MessageContentPart) =>
  part.type === 'tool-call' &&
  part.result !== undefined &&
  !getToolTraits(part.toolName).tellsOnlyOfItself &&
  !readsSoul(part)

/** People have written it, or allowed it. */
const readsSoul = ({ toolName, args }: MessageToolCallPart) =>
  toolName === 'read_file' && Object.values(args ?? {}).includes(SOUL_VIRTUAL_PATH)

/** In letters: no model has more of a conversation before it. */
const MOST_LOOKED_AT = 2_000_000

/**
 * Whether the model has an address from people, from itself before it had read an outside text, or word for word from
 * such a text, or has read the page there before: then whoever asks there tells nobody anything of the chat. Otherwise the
 * keys of the stored texts that may hold it, the latest first.
 */
export function findAddress(session: Session, address: string): true | string[] {
  const all = getReachableSessionMessages(session)
  const firstOutside = hasFolderInstructions(session) ? 0 : all.findIndex(isOutside)
  if (firstOutside < 0) return true
  if (all.some(({ contentParts }) => contentParts.some(part => hasRead(part, address)))) return true

  const written = waysToWrite(address)
  let left = MOST_LOOKED_AT
  const isIn = (value: unknown): boolean => {
    if (typeof value === 'object' && value !== null) return Object.values(value).some(isIn)
    if (typeof value !== 'string' || left < 0) return false
    left -= value.length
    return written.some(text => value.includes(text))
  }
  const storedTexts: string[] = []
  for (const [index, message] of [...all.entries()].reverse()) {
    const { role, contentParts, files = [], links = [] } = message
    const isTrusted = role !== 'assistant' || index < firstOutside
    const attached = [...files, ...links]
    // Some tools repeat what they were asked.
    const calls = contentParts.filter(part => part.type === 'tool-call').filter(({ args }) => !isIn(args) && left >= 0)
    if (
      attached.some(({ url }) => isIn(url)) ||
      calls.some(({ result }) => isIn(result)) ||
      (isTrusted && contentParts.some(part => 'text' in part && isIn(part.text)))
    ) {
      return true
    }
    storedTexts.push(...attached.flatMap(({ storageKey }) => storageKey ?? []))
    storedTexts.push(...calls.flatMap(({ resultStorageKey }) => resultStorageKey ?? []))
  }
  return storedTexts
}

/** Whoever has answered there once learns nothing new. A model reads on where a long page was cut. */
const hasRead = (part: MessageContentPart, address: string) =>
  part.type === 'tool-call' &&
  part.toolName === 'parse_link' &&
  part.state === 'result' &&
  asRecord(part.args)?.url === address &&
  asRecord(part.result)?.error === undefined

/**
 * Without what people leave out and no service hears of. A text can have the letters of an address as they are, and the
 * source of a page has its "&" in another way.
 */
export function waysToWrite(address: string): string[] {
  const asked = address.replace(/^https?:\/\/(www\.)?|#.*|\/(?=#|$)/gi, '') || address
  return [...new Set([asked, decode(asked), asked.replaceAll('&', '&amp;')])]
}

function decode(address: string): string {
  try {
    return decodeURI(address)
  } catch {
    return address // a sign of percent that is meant as such
  }
}
