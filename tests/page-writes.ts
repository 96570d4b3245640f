// Imported before anything else, it stands at all doors through which the page writes. What lies before them is the
// program's own, and the browser's databases are real; only the main process is a stand-in.
import { createBridge } from '../src/bridge/bridge'
import type { StorageRequest } from '../src/renderer/platform/storage/local-values/storage-worker'
import { WriteDoors } from './each-write-fails'

export const doors = new WriteDoors()

/** What the main process keeps: its settings file, and its blobs. */
export const file = new Map<string, unknown>()
export const blobs = new Map<string, string>()

const toFile = (entries: object) => {
  for (const [key, value] of Object.entries(entries)) file.set(key, value)
}
/** What the main process answers; a test adds what its road asks for. */
export const answers: Record<string, (...args: any[]) => unknown> = {
  getStoreValue: key => file.get(key) ?? null,
  setStoreValue: (key, json) => toFile({ [key]: JSON.parse(json) }),
  delStoreValue: key => void file.delete(key),
  getAllStoreValues: () => JSON.stringify(Object.fromEntries(file)),
  getAllStoreKeys: () => [...file.keys()],
  getStoreBlob: key => blobs.get(key) ?? null,
  setStoreBlob: (key, text) => void blobs.set(key, text),
  delStoreBlob: key => void blobs.delete(key),
  listStoreBlobKeys: () => [...blobs.keys()],
  getConfig: () => ({ uuid: '' }),
  getPlatform: () => 'linux',
  getVersion: () => '1',
  appLog: () => {},
}
/** Whatever else is asked for may write. What only removes files needs no room. */
const NEEDS_NO_ROOM =
  /^(get|list|appLog|frame:|window:|desktop-direct-request:)|:(has|get|list|status|check|remove|reset)/

globalThis.parlaneBridge = createBridge({
  invoke: (async (channel: string, ...args: unknown[]) => {
    if (!NEEDS_NO_ROOM.test(channel) && doors.refuses(`${channel} ${args[0]}`)) {
      throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
    }
    const answer = answers[channel]
    if (!answer) throw new Error(`Nobody answers "${channel}" here`)
    return answer(...args)
  }) as never,
  on: () => () => {},
})

// The storage worker lives outside of this page. It keeps what it was sent, and its database has no room.
const post = Worker.prototype.postMessage
Worker.prototype.postMessage = function (this: Worker, request: StorageRequest) {
  const { task, id, ...pieces } = request
  const isWrite = task && !['read', 'list-keys', 'find-blobs'].includes(task.do)
  if (!isWrite || !doors.refuses(`${task.do} ${request.key}`)) return post.call(this, request)
  post.call(this, pieces)
  const error = { name: 'QuotaExceededError', message: 'Encountered full disk while committing' }
  queueMicrotask(() => this.dispatchEvent(new MessageEvent('message', { data: { id, reply: { error } } })))
}

// The browser finds out when it brings the changes of a transaction to disk.
const begun = new WeakSet<IDBTransaction>()
for (const change of ['add', 'put', 'delete', 'clear'] as const) {
  const run = IDBObjectStore.prototype[change] as (...args: unknown[]) => IDBRequest
  IDBObjectStore.prototype[change] = function (this: IDBObjectStore, ...args: unknown[]) {
    const { transaction } = this
    const request = run.apply(this, args)
    if (begun.has(transaction)) return request
    begun.add(transaction)
    if (doors.refuses(`${change} in ${transaction.db.name}`)) {
      request.addEventListener('success', () => transaction.abort())
    }
    return request
  }
}

const keep = Storage.prototype.setItem
Storage.prototype.setItem = function (name, text) {
  if (doors.refuses(`local storage ${name}`)) throw new DOMException('No room', 'QuotaExceededError')
  keep.call(this, name, text)
}
