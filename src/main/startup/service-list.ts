// Loaded while the browser starts, so that packages which a service brings hold up nothing.
import { createApplicationService } from '../channels/application-channels'
import { createStoreService } from '../channels/store-channels'
import { createWindowService } from '../channels/window-channels'
import type { CreateService } from '../door/services'
import { createFileToolService } from '../file-tools/file-tools'
import { createParsingService } from '../files/parsing/parsing-service'
import { createKnowledgeBaseService } from '../knowledge-base/knowledge-base-service'
import { createMcpService } from '../mcp/mcp-service'
import { createMemoryImportService } from '../memory-import/memory-import-service'
import { createDirectRequestService } from '../network/direct-requests'
import { createOAuthService } from '../oauth/oauth-service'
import { createSandboxService } from '../sandbox/sandbox-service'
import { createSessionAttachmentService } from '../session-attachments/session-attachment-service'
import { createSkillsService } from '../skills/skills-service'
import { createUserCommandService } from '../user-commands/user-command-service'

/** Every service of the main process stands here once. */
export const services: readonly CreateService[] = [
  createStoreService,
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
  createSessionAttachmentService,
]
