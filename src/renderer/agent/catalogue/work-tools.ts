// What only an agent works with: its chat's closed room, and the files of the user.
import { toSandboxSeedAttachment } from '../../../shared/sandbox-attachment-paths'
import { resolveCommandApprovalMode } from '../../../shared/settings/session-settings'
import { platform } from '../../platform/desktop/platform'
import { buildRunCommandFileProcessingInstruction, buildWorkingDirectoryInstruction } from '../instructions/tool-use'
import { buildCodeExecutionTools } from '../tools/code/code-execution-tools'
import { buildFilesystemTools } from '../tools/files/filesystem-tools'
import type { ToolGroup } from '../tools/tool-group'
import type { ChatTexts } from '../tools/uploads/chat-texts'
import type { ToolSituation } from './build-tools'

/** In the order in which the model sees them. */
export async function buildWorkTools(situation: ToolSituation, texts: ChatTexts): Promise<ToolGroup[]> {
  const { sessionId, settings, messages, sandbox, contractVersion } = situation
  const system = await platform.getPlatform()
  const workingDirectories = settings.workingDirectories?.filter(directory => directory.trim()) ?? []
  const hasFullAccess = resolveCommandApprovalMode(settings) === 'full_access'

  const code =
    sandbox &&
    buildCodeExecutionTools({
      sessionId,
      provider: sandbox,
      texts,
      files: messages.flatMap(({ files = [] }) => files).map(toSandboxSeedAttachment),
      asksFirst: system === 'win32' && !hasFullAccess, // nothing confines programs there
    })
  const files = buildFilesystemTools({
    sessionId,
    provider: sandbox,
    ensureSandbox: code?.ensureSandbox,
    userWorkingDirectories: workingDirectories,
    hasFullAccess,
  })
  if (!code) return [files]

  const room = await sandbox.resolveWorkingDirectory(sessionId).catch(() => undefined)
  if (contractVersion === 1) {
    const description = buildWorkingDirectoryInstruction(room, workingDirectories) + code.description
    return [{ tools: code.tools, description }, files]
  }
  const { code_execution, ...tools } = code.tools
  const description = buildRunCommandFileProcessingInstruction(system, room, workingDirectories)
  return [{ tools, description }, files]
}
