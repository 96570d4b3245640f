import { type DBSchema, type IDBPDatabase, openDB } from 'idb'
import { getLogger } from '../logging/logger'

const log = getLogger('storage')

interface Schema extends DBSchema {
  values: { key: string; value: unknown }
}

/** A named store for what can be made anew: where the page has no database, or it fails, memory takes its place. */
export class CrossPlatformStorage {
  private readonly memory = new Map<string, unknown>()
  private opening: Promise<IDBPDatabase<Schema>> | undefined

  constructor(private readonly name: string) {}

  async getItem(key: string): Promise<unknown> {
    const value = await this.try(database => database.get('values', key))
    return value ?? this.memory.get(key) ?? null
  }

  async setItem(key: string, value: unknown): Promise<void> {
    const stored = await this.try(database => database.put('values', value, key))
    if (stored === undefined) this.memory.set(key, value)
    else this.memory.delete(key)
  }

  async removeItem(key: string): Promise<void> {
    this.memory.delete(key)
    await this.try(database => database.delete('values', key))
  }

  /** Nothing when the page has no database or the operation failed. */
  private async try<Result>(run: (database: IDBPDatabase<Schema>) => Promise<Result>): Promise<Result | undefined> {
    if (!('indexedDB' in globalThis)) return undefined
    try {
      this.opening ??= openDB<Schema>(this.name, 1, {
        upgrade: database => void database.createObjectStore('values'),
        blocking: (_current, _blocked, { target }) => {
          this.forget()
          if (target instanceof IDBDatabase) target.close()
        },
        terminated: () => this.forget(),
      })
      return await run(await this.opening)
    } catch (error) {
      this.forget()
      log.error(`The store ${this.name} failed, memory takes its place:`, error)
      return undefined
    }
  }

  private forget(): void {
    this.opening = undefined
  }
}
