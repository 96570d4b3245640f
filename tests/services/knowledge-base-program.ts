// The part of the main process that reads and searches knowledge bases, without a window.
import { Databases } from '../../src/main/database/databases'
import { createKnowledgeBaseService } from '../../src/main/documents/knowledge-base/knowledge-base-service'
import type { Store } from '../../src/main/store/store'
import type { ChannelName, Channels } from '../../src/shared/channels/channels'
import { databaseProgram, threadPrograms } from './database-program'
import { openService } from './open-service'

type KnowledgeBaseChannel = Extract<ChannelName, `kb:${string}` | `parser:${string}`>

/** Started as the program does it; `ask` is the page's way. */
export function startKnowledgeBaseProgram(store: Store) {
  const databases = new Databases(databaseProgram)
  const service = createKnowledgeBaseService({ store, databases, userData: store.folder } as any, threadPrograms)
  const ask = openService(service)
  return {
    databases,
    ask: <Name extends KnowledgeBaseChannel>(name: Name, ...args: Parameters<Channels[Name]>) =>
      ask(name, ...args) as Promise<ReturnType<Channels[Name]>>,
    async stop() {
      await service.stop?.()
      await databases.stop()
    },
  }
}
