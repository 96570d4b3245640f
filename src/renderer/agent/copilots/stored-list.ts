import { getLogger } from '../../platform/logging/logger'
import { storage } from '../../platform/storage'
import { createMutationLock } from '../memory/mutation-lock'

const log = getLogger('stored-lists')

/**
 * A stored list that screens show. It is read once. Changes run one after the other, each on what the list holds then, and
 * count once they are stored.
 */
export class StoredList<Entry> {
  private entries: readonly Entry[] | undefined
  private reading: Promise<readonly Entry[]> | undefined
  private readonly listeners = new Set<() => void>()
  private readonly inOrder = createMutationLock()

  constructor(
    private readonly key: string,
    private readonly parse: (stored: unknown) => Entry[],
  ) {}

  read(): Promise<readonly Entry[]> {
    this.reading ??= storage.getItem<unknown>(this.key, null).then(
      stored => {
        this.entries = this.parse(stored)
        this.notify()
        return this.entries
      },
      error => {
        this.reading = undefined
        throw error
      },
    )
    return this.reading.then(entries => this.entries ?? entries)
  }

  /** The same list changes nothing. */
  update(change: (entries: readonly Entry[]) => readonly Entry[]): Promise<void> {
    return this.inOrder(async () => {
      const entries = await this.read()
      const changed = change(entries)
      if (changed === entries) return
      await storage.setItemNow(this.key, changed)
      this.entries = changed
      this.notify()
    })
  }

  /** Undefined before the first read. */
  readonly peek = (): readonly Entry[] | undefined => this.entries

  /** Whoever listens wants to know it: that has it read. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.read().catch(error => log.error(`"${this.key}" can't be read:`, error))
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  private notify(): void {
    for (const listener of this.listeners) listener()
  }
}
