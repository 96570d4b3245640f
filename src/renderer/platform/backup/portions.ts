/** Divides a list, in its order. What is larger than a portion may be is one by itself. */
export function inPortions<Item extends { size: number }>(
  items: readonly Item[],
  most: { count: number; bytes: number },
): Item[][] {
  const portions: Item[][] = []
  let bytes = 0
  for (const item of items) {
    const last = portions.at(-1)
    bytes += item.size
    if (last && last.length < most.count && bytes <= most.bytes) {
      last.push(item)
    } else {
      portions.push([item])
      bytes = item.size
    }
  }
  return portions
}
