import type { Message } from '../../../../shared/session/message'

/** Stands in until tokens are counted: without a count nothing has to make room. */
export function sumCachedTokens(
  _messages: readonly Message[],
  _options: { providerId?: string; modelId?: string; sandboxMode: boolean },
): number {
  return 0
}
