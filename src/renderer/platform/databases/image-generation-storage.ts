import type { DBSchema } from 'idb'
import type { ImageGeneration } from '../../../shared/session/image-generation'
import { DatabaseConnection } from './database-connection'
import { finishWrites } from './storage-errors'

export const PAGE_SIZE = 20

export interface ImageGenerationPage {
  items: ImageGeneration[]
  nextCursor: number | null
  total: number
}

interface Schema extends DBSchema {
  records: { key: string; value: StoredImageGeneration; indexes: { createdAt: number } }
}

/** Early records lack some fields. */
type LaterField = 'model' | 'prompt' | 'referenceImages' | 'generatedImages'
type StoredImageGeneration = Omit<ImageGeneration, LaterField> & Partial<Pick<ImageGeneration, LaterField>>

/** The history of requests for images. */
export class IndexedDBImageGenerationStorage {
  private readonly connection: DatabaseConnection<Schema>

  constructor(name = 'parlane-image-generation') {
    this.connection = new DatabaseConnection<Schema>({
      name,
      version: 1,
      upgrade: database => {
        if (database.objectStoreNames.contains('records')) return
        database.createObjectStore('records', { keyPath: 'id' }).createIndex('createdAt', 'createdAt')
      },
    })
  }

  async initialize(): Promise<void> {
    await this.connection.open()
  }

  async create(record: ImageGeneration): Promise<void> {
    const database = await this.connection.open()
    await database.add('records', record)
  }

  /** Lays the fields over the stored record, and answers it; null when there is none. */
  async update(
    id: string,
    change: Partial<ImageGeneration> | ((record: ImageGeneration) => Partial<ImageGeneration>),
  ): Promise<ImageGeneration | null> {
    const database = await this.connection.open()
    // Reading and writing are one transaction: a late report of progress must not undo the final state.
    const { store, done } = database.transaction('records', 'readwrite')
    const changeStored = async () => {
      const stored = await store.get(id)
      if (!stored) return null
      const before = complete(stored)
      const record = { ...before, ...(typeof change === 'function' ? change(before) : change) }
      await store.put(record)
      return record
    }
    return finishWrites(changeStored(), done)
  }

  async getById(id: string): Promise<ImageGeneration | null> {
    const database = await this.connection.open()
    const record = await database.get('records', id)
    return record ? complete(record) : null
  }

  async delete(id: string): Promise<void> {
    const database = await this.connection.open()
    await database.delete('records', id)
  }

  /** The newest first. */
  async getPage(cursor = 0, limit = PAGE_SIZE): Promise<ImageGenerationPage> {
    const database = await this.connection.open()
    const index = database.transaction('records').store.index('createdAt')
    const total = await index.count()
    const items: ImageGeneration[] = []
    let place = await index.openCursor(null, 'prev')
    if (place && cursor > 0) place = await place.advance(cursor)
    while (place && items.length < limit) {
      items.push(complete(place.value))
      place = await place.continue()
    }
    return { items, nextCursor: place ? cursor + limit : null, total }
  }

  async countListable(): Promise<number> {
    const database = await this.connection.open()
    return database.countFromIndex('records', 'createdAt')
  }

  async getTotal(): Promise<number> {
    const database = await this.connection.open()
    return database.count('records')
  }

  close(): Promise<void> {
    return this.connection.close()
  }
}

function complete(record: StoredImageGeneration): ImageGeneration {
  return { model: { provider: '', modelId: '' }, prompt: '', referenceImages: [], generatedImages: [], ...record }
}
