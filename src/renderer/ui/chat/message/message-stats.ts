// The small print below a message.
import type { Message } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import type { Settings } from '../../../../shared/settings/settings'
import { countMessageWords } from '../../../core/session/message-text'
import { isSuccessfulAssistantReply } from '../../../core/session/replies'
import type { Translate } from '../../../locales/translate'

/**
 * An item without a tooltip is shown bare, and its label then also serves as its key in the list.
 */
export interface MessageStatItem {
  label: string
  tooltip?: string
}

export type MessageStatSettings = Pick<
  Settings,
  'showModelName' | 'showTokenUsed' | 'showWordCount' | 'showFirstTokenLatency' | 'showMessageTimestamp'
>

/**
 * The order in which items are pushed is the order in which people read them.
 */
export function createMessageStats(
  msg: Message,
  sessionType: SessionType,
  show: MessageStatSettings,
  t: Translate,
): MessageStatItem[] {
  if (msg.generating) return []
  const isReply = msg.role === 'assistant'
  const stats: MessageStatItem[] = []
  // The answers in example chats name no model, and nobody misses it there.
  if (show.showModelName && isReply && msg.model !== 'unknown')
    stats.push({ label: msg.model ?? t('unknown'), tooltip: t('Model') })
  // For a picture the style takes the place of tokens, words and latency, which are not shown
  // there at all.
  if (sessionType === 'picture') {
    if (show.showModelName && isReply && msg.style) stats.push({ label: msg.style })
  } else {
    // False when the setting is off, so the usage is not even looked at.
    const tokens = show.showTokenUsed && getMessageTokenDisplay(msg)
    if (tokens) {
      stats.push({ label: `${tokens.totalTokens} ${t('tokens')}`, tooltip: t('Total tokens consumed') })
      if (tokens.cachedInputTokens) {
        stats.push({
          label: `${tokens.cachedInputTokens} ${t('cached')}`,
          tooltip: t('Cached input tokens'),
        })
      }
    }
    if (show.showWordCount) {
      // A stored count wins, even if it is 0; the words are counted only where none is stored.
      const words = msg.wordCount ?? countMessageWords(msg)
      stats.push({ label: `${words} ${t('words')}`, tooltip: t('Word count') })
    }
    // A latency of 0 or none at all is left out, as is that of a message which is no reply.
    if (show.showFirstTokenLatency && isReply && msg.firstTokenLatency) {
      // From milliseconds to seconds with one decimal: 1234 becomes "1.2".
      const seconds = (msg.firstTokenLatency / 1000).toFixed(1)
      stats.push({ label: `${seconds}s`, tooltip: t('First token latency') })
    }
  }
  if (show.showMessageTimestamp && msg.timestamp) stats.push({ label: formatMessageTime(msg.timestamp) })
  return stats
}

export interface MessageTokenDisplay {
  totalTokens: number
  cachedInputTokens?: number
}

/** Only a reply that came whole says what it cost. */
export function getMessageTokenDisplay(msg: Message): MessageTokenDisplay | undefined {
  const { totalTokens, cachedInputTokens } = msg.usage ?? {}
  // Usage alone is not enough: without a finish reason, or for a reply that does not count as
  // successful, there is no result even if tokens were recorded.
  if (!msg.finishReason || !isPositiveTokenCount(totalTokens) || !isSuccessfulAssistantReply(msg)) return undefined
  // A cached count of 0 is dropped, so that no "0 cached" appears.
  return isPositiveTokenCount(cachedInputTokens) ? { totalTokens, cachedInputTokens } : { totalTokens }
}

/**
 * Also rejects NaN and Infinity, and tells the compiler that a count which passes is a number.
 */
function isPositiveTokenCount(count: number | undefined): count is number {
  return count !== undefined && Number.isFinite(count) && count > 0
}

/** Without the day for today's messages, without the year for those of this year. */
export function formatMessageTime(timestamp: number, now = Date.now()): string {
  // Both moments are written in the same format and in local time, so that days and years can be
  // compared as text.
  const [time, today] = [timestamp, now].map(moment => new Date(moment).toLocaleString('sv', TO_THE_MINUTE)) as [
    string,
    string,
  ]
  // Ten characters hold the date and one the space: "2026-06-15 00:05" leaves "00:05". Cutting
  // five instead takes off the year and its dash, which leaves "06-14 23:59". Another format would
  // break these positions.
  if (time.slice(0, 10) === today.slice(0, 10)) return time.slice(11)
  return time.slice(0, 4) === today.slice(0, 4) ? time.slice(5) : time
}

/** In Swedish the day stands before the time, with the year first: 2026-03-01 08:05. */
const TO_THE_MINUTE = { dateStyle: 'short', timeStyle: 'short' } as const
