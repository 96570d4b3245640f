import type { Copilot } from '../../../agent/copilots/copilot'

export const COPILOT_PICKER_LIMIT = 10

/** All of people's own; where those leave room, published ones beside them, which a divider keeps apart. */
export function offerCopilots(mine: readonly Copilot[], published: readonly Copilot[]) {
  const others = published.filter(({ id }) => mine.every(own => own.id !== id))
  const featured = others.slice(0, Math.max(COPILOT_PICKER_LIMIT - mine.length - 1, 0))
  return { mine, featured, hasMore: featured.length < others.length }
}
