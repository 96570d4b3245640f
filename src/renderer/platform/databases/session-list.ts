import type { SessionMetaRecord } from '../../../shared/session/session'
import { OrderedRecords } from './ordered-records'

/** The records of all chats in the orders in which they are shown. */
export class SessionList {
  /** Starred ones first, each group by `sortOrder`. */
  readonly visible: OrderedRecords<SessionMetaRecord>
  /** The one archived last comes first. */
  readonly archived: OrderedRecords<SessionMetaRecord>
  private readonly byId: Map<string, SessionMetaRecord>

  constructor(records: readonly SessionMetaRecord[]) {
    this.byId = new Map(records.map(record => [record.id, record]))
    this.visible = new OrderedRecords(records.filter(isVisible), compareVisible)
    this.archived = new OrderedRecords(records.filter(isArchived), compareArchived)
  }

  get size(): number {
    return this.byId.size
  }

  get(id: string): SessionMetaRecord | undefined {
    return this.byId.get(id)
  }

  getAll(): SessionMetaRecord[] {
    const hidden = [...this.byId.values()].filter(record => !isVisible(record))
    return [...this.visible.slice(), ...hidden].sort(compareSortOrder) // mostly in order already, which is far quicker
  }

  put(record: SessionMetaRecord): void {
    this.delete(record.id)
    this.byId.set(record.id, record)
    if (isVisible(record)) this.visible.insert(record)
    if (isArchived(record)) this.archived.insert(record)
  }

  delete(id: string): void {
    const record = this.byId.get(id)
    if (!record) return
    this.byId.delete(id)
    this.visible.remove(record)
    this.archived.remove(record)
  }

  clear(): void {
    for (const id of [...this.byId.keys()]) this.delete(id)
  }
}

const isVisible = (record: SessionMetaRecord) => !record.hidden
const isArchived = (record: SessionMetaRecord) => typeof record.archivedAt === 'number'

type Compare = (one: SessionMetaRecord, other: SessionMetaRecord) => number

const compareVisible: Compare = (one, other) =>
  Number(other.starred === true) - Number(one.starred === true) || compareSortOrder(one, other)
const compareSortOrder: Compare = (one, other) => other.sortOrder - one.sortOrder || compareIds(one, other)
const compareArchived: Compare = (one, other) =>
  (other.archivedAt ?? 0) - (one.archivedAt ?? 0) || compareIds(one, other)
const compareIds: Compare = (one, other) => (one.id < other.id ? 1 : one.id > other.id ? -1 : 0)
