// Loaded while the browser starts, so that packages which a service brings hold up nothing.

import { createFileToolService } from '../agent/file-tools/file-tools'
import { createMcpService } from '../agent/mcp/mcp-service'
import { createMemoryImportService } from '../agent/memory-import/memory-import-service'
import { createSandboxService } from '../agent/sandbox/sandbox-service'
import { createSkillsService } from '../agent/skills/skills-service'
import { createUserCommandService } from '../agent/user-commands/user-command-service'
import { createBackupExportService } from '../backup/backup-export-service'
import { createRestoreService } from '../backup/restore-service'
import { createApplicationService } from '../channels/application-channels'
import { createStoreService } from '../channels/store-channels'
import { createWindowService } from '../channels/window-channels'
import { createParsingService } from '../documents/files/parsing/parsing-service'
import { createKnowledgeBaseService } from '../documents/knowledge-base/knowledge-base-service'
import { createLongFileService } from '../documents/long-files/long-file-service'
import type { CreateService } from '../door/services'
import { createDirectRequestService } from '../network/direct-requests'
import { createOAuthService } from '../oauth/oauth-service'

/** Every service of the main process stands here once. */
export const services: readonly CreateService[] = [
  createStoreService,
  createBackupExportService,
  createApplicationService,
  createWindowService,
  createDirectRequestService,
  createParsingService,
  createFileToolService,
  createUserCommandService,
  createKnowledgeBaseService,
  createMcpService,
  createOAuthService,
  createSandboxService,
  createSkillsService,
  createMemoryImportService,
  createLongFileService,
  createRestoreService,
]
