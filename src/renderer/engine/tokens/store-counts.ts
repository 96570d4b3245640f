/*
 * Writes finished counts into the messages of a chat. The results are grouped by message and then
 * folded into it one by one, inside a single update of the session. A text is matched by the
 * identity of its content parts and an attachment by its id; what no longer matches changes no
 * count.
 */
import { groupBy, omit } from 'es-toolkit'
import type { Message, TokenCacheKey } from '../../../shared/session/message'
import { changeItems } from '../../core/change-items'
import { rendererApplication } from '../../platform/application'
import type { TokenTask } from './analyze-tokens'
import { getTokenCacheKey } from './attachment-counts'
import type { TokenCount } from './count-tasks'

export type TokenResult = TokenTask & TokenCount & { calculatedAt: number }

/** Puts counts into the messages of a chat, in one write. Those whose text has changed meanwhile are left out. */
export async function storeCounts(sessionId: string, results: readonly TokenResult[]): Promise<void> {
  // One message can have several results, say for its text and two files. One without results
  // passes through the reduce as the same object.
  const resultsOf = groupBy(results, ({ messageId }) => messageId)
  await rendererApplication.sessions.updateMessages(sessionId, messages =>
    changeItems(messages, message => (resultsOf[message.id] ?? []).reduce(applyResult, message)),
  )
}

export function applyResult(message: Message, result: TokenResult): Message {
  if (result.type === 'message-text') {
    // The count belongs to this very array. If another one has taken its place, the count may be
    // of an older text.
    if (message.contentParts !== result.contentParts) return message
    const { tokenizerType, isApproximate } = result
    // An exact count thereby clears the mark of an earlier estimate by the same tokenizer, while
    // marks for other tokenizers stay.
    const others = omit(message.tokenCountApproximate ?? {}, [tokenizerType])
    const approximate = isApproximate ? { ...others, [tokenizerType]: true } : others
    const tokenCountApproximate = Object.keys(approximate).length > 0 ? approximate : undefined
    return { ...message, ...addCount(message, tokenizerType, result), tokenCountApproximate }
  }
  const { attachment, tokenizerType, contentMode, size } = result
  // Made from both, as a preview and the full text of one file cost different amounts.
  const key = getTokenCacheKey(tokenizerType, contentMode)
  const change = <Item extends Counted & { id: string }>(item: Item): Item =>
    item.id === attachment.id ? { ...item, ...addCount(item, key, result), ...size } : item
  const { files, links } = message
  // The conditions keep a message without files or links from gaining empty lists.
  return { ...message, ...(files && { files: files.map(change) }), ...(links && { links: links.map(change) }) }
}

type Counted = Pick<Message, 'tokenCountMap' | 'tokenCalculatedAt'>

function addCount({ tokenCountMap, tokenCalculatedAt }: Counted, key: TokenCacheKey, result: TokenResult) {
  return {
    tokenCountMap: { ...tokenCountMap, [key]: result.tokens },
    tokenCalculatedAt: { ...tokenCalculatedAt, [key]: result.calculatedAt },
  }
}
