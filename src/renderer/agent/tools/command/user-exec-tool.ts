// Commands on the user's machine, for chats that began before `run_command`: those keep the tools that they know.
import type { CommandApprovalMode } from '../../../../shared/settings/session-settings'
import { platform } from '../../../platform/desktop/platform'
import { toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { withStop } from '../with-stop'
import { approveHostRun, askForSentBack, type HostApproval } from './approve-host-run'
import { formatUserExecOutput } from './command-output'

/**
 * The whole object is handed on to approveHostRun and askForSentBack, so it must carry what
 * HostApproval asks for besides the session and folder.
 */
interface UserExecOptions extends HostApproval {
  sessionId: string
  /** The first of those that people chose; else commands start in their home. */
  workingDirectory?: string
}

/**
 * Exactly one of these sentences ends the tool's description. The Record type makes a mode without
 * a sentence a compile error.
 */
const POLICY: Record<CommandApprovalMode, string> = {
  full_access: 'Full Access is enabled, so commands run without per-command approval.',
  always_ask: 'Every command requires user approval.',
  smart: 'Clearly safe commands may be approved automatically; other commands require user approval.',
}

/** What a model is told of it stands with the skills. */
export function buildUserExecTool(options: UserExecOptions): ToolGroup {
  // The mode is read here for the description, so the sentence stays as it was until the group is
  // built again.
  const { sessionId, workingDirectory, approvalMode } = options
  return {
    description: '',
    tools: {
      user_exec: {
        description: `Run a command in the user's real environment, not in the sandbox. Use it when the task needs the host environment, also when a loaded skill says to run a host command, and not only then. Prefer code_execution in the sandbox for work that does not need the host. It runs PowerShell on Windows and Bash on macOS and Linux, with full system access. ${POLICY[approvalMode]}`,
        inputSchema: toolInput<{ command: string }>(
          { command: { type: 'string', description: 'PowerShell command on Windows; Bash command on macOS/Linux' } },
          ['command'],
        ),
        async execute({ command }: { command: string }, context: ToolCallContext) {
          const { toolCallId, abortSignal } = context
          // The folder is settled before approval, so that the question, the run and a command
          // that is sent back all concern the same one.
          const cwd = await platform.resolveUserExecCwd({ cwd: workingDirectory })
          // Must come before userExec: when this throws, as it does to pause for the user, nothing
          // has run yet.
          const approvalSource = await approveHostRun(options, 'user_exec', command, cwd, context)
          // The run and its cancellation get the same pair of ids, so that a stop reaches this
          // command and no other.
          const call = { sessionId, toolCallId }
          const { success, exitCode, stdout, stderr, outputFile, cancelled, needsApproval } = await withStop(
            abortSignal,
            () => platform.cancelUserExec(call),
            () => platform.userExec({ ...call, command, cwd, approvalSource }),
          )
          // The run can still answer that it needs approval. Its other fields are then dropped,
          // and the same command and folder go into a new question.
          if (needsApproval) return askForSentBack(options, command, cwd, context)
          return {
            success,
            exitCode,
            stdout,
            stderr,
            ...(outputFile && { outputFile }),
            ...(cancelled && { cancelled }),
          }
        },
        toModelOutput: toTextModelOutput(formatUserExecOutput),
      },
    },
  }
}
