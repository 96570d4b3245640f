/** Records in an order, kept as they come and go. Two records may only be equal in it when they are the same. */
export class OrderedRecords<Item> {
  private readonly items: Item[]

  constructor(
    items: Iterable<Item>,
    private readonly compare: (one: Item, other: Item) => number,
  ) {
    this.items = [...items].sort(compare)
  }

  get length(): number {
    return this.items.length
  }

  slice(start = 0, end = this.items.length): Item[] {
    return this.items.slice(start, end)
  }

  insert(item: Item): void {
    this.items.splice(this.placeOf(item), 0, item)
  }

  remove(item: Item): void {
    const place = this.placeOf(item)
    if (this.items[place] === item) this.items.splice(place, 1)
  }

  /** Where the item is, or where it belongs. */
  private placeOf(item: Item): number {
    let start = 0
    let end = this.items.length
    while (start < end) {
      const middle = (start + end) >> 1
      const there = this.items[middle]
      if (there !== undefined && this.compare(there, item) < 0) start = middle + 1
      else end = middle
    }
    return start
  }
}
