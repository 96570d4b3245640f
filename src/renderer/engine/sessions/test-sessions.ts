// The session service over real storage of its own, for tests; `restart` is what the next run of the program finds.
import { IndexedDBSessionMetaStorage } from '../../platform/databases/session-meta-storage'
import { LocalValues } from '../../platform/storage/local-values/local-values'
import { SessionEventBus } from './session-event-bus'
import { CurrentSessionRepository, type SessionDataStorage } from './session-repository'
import { SessionService, type SessionServiceOptions } from './session-service'
import { SessionWriteCoordinator, type SessionWriteHooks } from './session-write-coordinator'

/**
 * The one options object goes both to the coordinator as its hooks and to the service. The random
 * default name gives each call empty storage of its own; passing a name opens what was stored
 * under it.
 */
export function createTestSessions(
  options: SessionServiceOptions & SessionWriteHooks = {},
  name: string = crypto.randomUUID(),
) {
  const values = new LocalValues(`values-${name}`)
  const metaStorage = new IndexedDBSessionMetaStorage(`list-${name}`)
  const dataStorage: SessionDataStorage = {
    // A key without a value gives the initial one, for null as well as undefined.
    getItem: async <Value>(key: string, initial: Value) => ((await values.get(key)) as Value | null) ?? initial,
    // Returns before the value is stored, whereas `setItemNow` hands back the promise to wait for.
    setItem: (key, value) => void values.set(key, value),
    setItemNow: (key, value) => values.set(key, value),
    removeItem: key => values.delete(key),
    getAllKeys: () => values.getAllKeys(),
  }
  const repository = new CurrentSessionRepository(dataStorage, metaStorage)
  const writes = new SessionWriteCoordinator(repository, options)
  const events = new SessionEventBus()
  // The coordinator's timers go first, since one that fires later could hold its chat again and
  // keep a timer running.
  const close = async () => {
    writes.dispose()
    await Promise.all([values.close(), metaStorage.close()])
  }
  return {
    sessions: new SessionService(repository, writes, events, options),
    writes,
    events,
    dataStorage,
    metaStorage,
    close,
    async restart() {
      // Closing comes before reopening under the same name. The new coordinator holds no chats, so
      // they are read from storage.
      await close()
      return createTestSessions(options, name)
    },
  }
}
