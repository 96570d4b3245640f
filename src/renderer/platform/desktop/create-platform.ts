import type { Bridge } from '../../../bridge/bridge'
import { IndexedDBImageGenerationStorage } from '../databases/image-generation-storage'
import { IndexedDBSessionMetaStorage } from '../databases/session-meta-storage'
import { WebExporter } from '../exporter/web-exporter'
import { LocalValues } from '../storage/local-values/local-values'
import { storePlatform } from '../storage/store-platform'
import { applicationPlatform } from './application-platform'
import { backupExportPlatform } from './backup-export-platform'
import { fsPlatform } from './fs-platform'
import { knowledgeBasePlatform } from './knowledge-base-platform'
import { longFilePlatform } from './long-file-platform'
import { mcpPlatform } from './mcp-platform'
import { oauthPlatform } from './oauth-platform'
import { parsingPlatform } from './parsing-platform'
import { restorePlatform } from './restore-platform'
import { sandboxPlatform } from './sandbox-platform'
import { skillsPlatform } from './skills-platform'
import { updaterPlatform } from './updater-platform'
import { windowPlatform } from './window-platform'

/** Everything that the page asks of the machine, of the window and of the main process. */
export type Platform = ReturnType<typeof createPlatform>

/** One record for each family of channels. */
export function createPlatform(
  ipc: Bridge,
  values = new LocalValues('parlanestore', () => ipc.invoke('storage:made-anew', 'chats').catch(() => {})),
) {
  let sessionMetaStorage: IndexedDBSessionMetaStorage | undefined
  let imageGenerationStorage: IndexedDBImageGenerationStorage | undefined
  return {
    type: ipc.hasMainProcess ? ('desktop' as const) : ('web' as const),
    /** There is a main process with its file, sandbox and retrieval services. */
    isDesktopLike: ipc.hasMainProcess,
    ipc,
    ...applicationPlatform(ipc),
    ...windowPlatform(ipc),
    ...updaterPlatform(ipc),
    ...storePlatform(ipc, values),
    ...backupExportPlatform(ipc),
    ...mcpPlatform(ipc),
    ...oauthPlatform(ipc),
    ...parsingPlatform(ipc),
    ...knowledgeBasePlatform(ipc),
    ...restorePlatform(ipc),
    ...sandboxPlatform(ipc),
    ...longFilePlatform(ipc),
    ...skillsPlatform(ipc),
    ...fsPlatform(ipc),
    /** What other agents remember on this machine. */
    scanLocalAgentMemories: () => ipc.invoke('agent-persona:scan-local-memories'),
    exporter: new WebExporter(),

    getSessionMetaStorage() {
      sessionMetaStorage ??= new IndexedDBSessionMetaStorage()
      return sessionMetaStorage
    },
    getImageGenerationStorage() {
      imageGenerationStorage ??= new IndexedDBImageGenerationStorage()
      return imageGenerationStorage
    },
  }
}
