// What only an agent works with: its chat's closed room, and the files of the user.
import { cutText } from '../../../shared/cut-text'
import { toSandboxSeedAttachment } from '../../../shared/sandbox-attachment-paths'
import type { Message } from '../../../shared/session/message'
import { resolveCommandApprovalMode } from '../../../shared/settings/session-settings'
import { supportsToolResultImages } from '../../core/agent-texts/view-image'
import { getMessageText } from '../../core/session/message-text'
import { platform } from '../../platform/desktop/platform'
import { buildRunCommandFileProcessingInstruction, buildWorkingDirectoryInstruction } from '../instructions/tool-use'
import { getEnabledSkills } from '../skills/skills'
import { generateCommandExplanation } from '../tools/approval/assess-command'
import { requestUserExecApproval } from '../tools/approval/request-approval'
import { buildParlaneCliToolSet } from '../tools/cli/parlane-cli'
import { buildCodeExecutionTools } from '../tools/code/code-execution-tools'
import type { HostApproval } from '../tools/command/approve-host-run'
import { buildRunCommandTool } from '../tools/command/run-command-tool'
import { withUniqueCallIds } from '../tools/command/unique-calls'
import { buildUserExecTool } from '../tools/command/user-exec-tool'
import { buildFilesystemTools } from '../tools/files/filesystem-tools'
import { buildInstallSkillTool, buildSkillTools } from '../tools/skills/skill-tools'
import type { ToolGroup } from '../tools/tool-group'
import type { ChatTexts } from '../tools/uploads/chat-texts'
import { buildViewImageToolSet, type ViewImageTools } from '../tools/view-image/view-image-tool'
import type { ToolSituation } from './tool-situation'

/** It tells the model of Parlane, and how to use the program's own command line. */
const PRODUCT_SKILL = 'parlane-product-info'

export interface WorkTools {
  /** In the order in which the model sees them. */
  groups: ToolGroup[]
  /** People may have installed skills without reading them, and the model is told what each is for. */
  areToldByOthers: boolean
  /** Puts the pictures into each request that the model has looked at. */
  prepareStepMessages?: ViewImageTools['injectImagesIntoStepMessages']
}

export async function buildWorkTools(situation: ToolSituation, texts: ChatTexts): Promise<WorkTools> {
  const { sessionId, settings, messages, sandbox, model, contractVersion, globalSettings, reply } = situation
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
  const images = model.isSupportVision()
    ? buildViewImageToolSet({
        sessionId,
        provider: sandbox,
        toolResultImages: supportsToolResultImages(model.apiStyle),
      })
    : undefined
  const files = buildFilesystemTools({
    sessionId,
    provider: sandbox,
    ensureSandbox: code?.ensureSandbox,
    userWorkingDirectories: workingDirectories,
    hasFullAccess,
  })
  const room = await sandbox?.resolveWorkingDirectory(sessionId).catch(() => undefined)
  const approval = buildHostApproval(situation, system)
  const running = buildRunningTools(situation, { code, room, system, workingDirectories, approval })
  const skills = await getEnabledSkills(globalSettings.skills.enabledSkillNames)
  const [workingDirectory] = workingDirectories
  const isLegacy = contractVersion === 1
  const runs = isLegacy ? 'legacy' : 'host'
  const loading = buildSkillTools({ skills, runs, hasFullAccess, workingDirectory })
  const commandLine = skills.some(({ name }) => name === PRODUCT_SKILL)
    ? buildParlaneCliToolSet({ sessionId, hasFullAccess })
    : undefined
  const onHost = isLegacy ? buildUserExecTool({ ...approval, sessionId, workingDirectory }) : undefined
  const installing = sandbox && buildInstallSkillTool({ sessionId, hasFullAccess }, { runs, sandboxDirectory: room })
  return {
    groups: [
      ...running,
      images,
      files,
      loading,
      commandLine && { ...commandLine, tools: withUniqueCallIds(commandLine.tools, reply) },
      onHost && { ...onHost, tools: withUniqueCallIds(onHost.tools, reply) },
      installing,
    ].filter(group => group !== undefined),
    areToldByOthers: skills.some(({ isBuiltin }) => !isBuiltin),
    prepareStepMessages: images?.injectImagesIntoStepMessages,
  }
}

interface Machine {
  code: ReturnType<typeof buildCodeExecutionTools> | undefined
  /** Where the chat's room is or will be. */
  room: string | undefined
  system: string
  workingDirectories: readonly string[]
  approval: HostApproval
}

/** What runs code and commands. Both are known by their calls, so that each call gets an id of its own. */
function buildRunningTools(
  { sessionId, sandbox, contractVersion, reply }: ToolSituation,
  { code, room, system, workingDirectories, approval }: Machine,
): ToolGroup[] {
  if (contractVersion === 1) {
    const description = buildWorkingDirectoryInstruction(room, workingDirectories) + (code?.description ?? '')
    return code ? [{ tools: withUniqueCallIds(code.tools, reply), description }] : []
  }
  const { code_execution, ...tools } = code?.tools ?? {}
  const commands = buildRunCommandTool({
    sessionId,
    system,
    provider: sandbox,
    ensureSandbox: code?.ensureSandbox,
    workingDirectories,
    ...approval,
  })
  const description = buildRunCommandFileProcessingInstruction(system, room, workingDirectories)
  return [
    { tools, description: code ? description : '' },
    { ...commands, tools: withUniqueCallIds(commands.tools, reply) },
  ]
}

function buildHostApproval({ sessionId, settings, messages }: ToolSituation, system: string): HostApproval {
  return {
    approvalMode: resolveCommandApprovalMode(settings),
    requestSmartApproval: (toolCallId, command, workdir, signal, isSentBack) =>
      requestUserExecApproval({
        sessionId,
        toolCallId,
        command,
        workdir,
        signal,
        isSentBack,
        hasFolders: settings.workingDirectories?.some(directory => directory.trim()),
        shell: system === 'win32' ? 'powershell' : 'bash',
        assessor: {
          userContext: describeWishes(messages),
          generateExplanation: (...question) => generateCommandExplanation(settings, sessionId, ...question),
        },
      }),
  }
}

const MOST_WISHES = 3
const LONGEST_WISH = 500

/** What the user asked for lately: a model that judges a command compares it with this. */
const describeWishes = (messages: readonly Message[]) =>
  messages
    .filter(({ role, backgroundTask }) => role === 'user' && !backgroundTask)
    .slice(-MOST_WISHES)
    .map(message => cutText(getMessageText(message), LONGEST_WISH))
    .join('\n---\n')
