// The stops of the slider for the number of earlier messages that a model sees.

export const NO_LIMIT = Number.MAX_SAFE_INTEGER
export const MESSAGE_COUNT_OPTIONS: readonly number[] = [0, 2, 4, 6, 8, 10, 20, 50, 100, 200, 500, NO_LIMIT]

/** A number between two stops stands between them. */
export function findPosition(count: number): number {
  const above = MESSAGE_COUNT_OPTIONS.findIndex(stop => stop >= count)
  const [from = 0, to = 0] = MESSAGE_COUNT_OPTIONS.slice(above - 1, above + 1)
  return above > 0 ? above - 1 + (count - from) / (to - from) : 0
}
