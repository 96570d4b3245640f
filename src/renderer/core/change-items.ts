/** Like `map`, but gives back the list itself when no item changed, so that one comparison tells. */
export function changeItems<Item>(items: Item[], change: (item: Item, index: number) => Item): Item[] {
  const changed = items.map(change)
  return changed.some((item, index) => item !== items[index]) ? changed : items
}
