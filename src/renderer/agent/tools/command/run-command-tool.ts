// Lets a model run shell commands: in the chat's closed room where there is one, else on the user's machine, where
// approval decides.
import type { CommandShell } from '../../../../shared/commands/command-approval'
import type { UserExecRequest } from '../../../../shared/commands/user-exec'
import { CommandEscalationApprovalPausedError } from '../../../core/pauses/approvals'
import { platform } from '../../../platform/desktop/platform'
import type { SandboxProvider } from '../../sandbox/sandbox-provider'
import { MAX_JUSTIFICATION_LENGTH, normalizedTimeout } from '../output/bounds'
import { toTextModelOutput } from '../output/model-output'
import type { ToolCallContext, ToolGroup } from '../tool-group'
import { toolInput } from '../tool-input'
import { withStop } from '../with-stop'
import { approveHostRun, askForSentBack, type HostApproval, isApprovedFor } from './approve-host-run'
import { compactCommandOutput, describeCommandExecution, formatRunCommandOutput } from './command-output'

/**
 * Extends the approval settings so that the same object can be handed on as it is when a command
 * has to be approved for the host.
 */
export interface RunCommandOptions extends HostApproval {
  sessionId: string
  /** As Node names the system. */
  system: string
  /**
   * Counts only together with `ensureSandbox`: with either one absent, commands run on the host.
   */
  provider?: SandboxProvider
  /** Makes the chat's room ready, with its attachments. */
  ensureSandbox?: () => Promise<{ success: boolean }>
  /** Those that people chose. */
  workingDirectories: readonly string[]
}

/**
 * Mirrors the input schema. What arrives is still checked at run time, before anything is started.
 */
export interface RunCommandInput {
  command: string
  workdir?: string
  shell?: string
  timeout?: number
  sandbox_permissions?: string
  justification?: string
}

export function buildRunCommandTool(options: RunCommandOptions): ToolGroup {
  const shell: CommandShell = options.system === 'win32' ? 'powershell' : 'bash'
  // Chooses only the wording of the description. Where a command really runs is decided anew at
  // each call, since making the room ready can still fail then.
  const hasSandbox = shell === 'bash' && options.provider && options.ensureSandbox
  const place = hasSandbox
    ? 'Commands run in the sandbox first; an exact failed call can request a one-time host retry.'
    : 'No OS command sandbox is available on this platform, so host execution follows the session approval policy.'
  const runner = new CommandRunner(options, shell)
  return {
    description: describeCommandExecution(shell),
    tools: {
      run_command: {
        description: `Run a ${shell} command in the current project. ${place}`,
        inputSchema: buildInputSchema(shell),
        execute: (input: RunCommandInput, context: ToolCallContext) => runner.run(input, context),
        toModelOutput: toTextModelOutput(formatRunCommandOutput),
      },
    },
  }
}

const buildInputSchema = (shell: CommandShell) =>
  toolInput<RunCommandInput>(
    {
      command: { type: 'string', description: `The command, in ${shell} syntax` },
      workdir: {
        type: 'string',
        description:
          'The working directory. Without it, the first directory that the user granted, else the sandbox directory',
      },
      shell: { type: 'string', enum: [shell] },
      timeout: { type: 'number', description: 'In milliseconds, at most 120000' },
      sandbox_permissions: {
        type: 'string',
        enum: ['danger-full-access'],
        description:
          'Asks for the one-time host retry of an exact command that failed in the sandbox. Only together with justification',
      },
      justification: {
        type: 'string',
        maxLength: MAX_JUSTIFICATION_LENGTH,
        description: 'One sentence: why this exact failed command needs host access',
      },
    },
    ['command'],
  )

/** Where a command would run, as far as it is known. */
interface Place {
  /** The chat's closed room, where the command runs unasked. */
  sandbox?: SandboxProvider
  baseCwd?: string
  cwd: string
}

/**
 * Keeps nothing between calls. What is known of an earlier failure is asked of the platform each
 * time, so a retry doesn't depend on this object.
 */
class CommandRunner {
  constructor(
    private readonly options: RunCommandOptions,
    private readonly shell: CommandShell,
  ) {}

  /**
   * The order matters: the input is checked before a room is made, the folder is settled before a
   * retry is looked up by it, and the retry decides between sandbox and host. Approval comes last,
   * for the folder that was found.
   */
  async run(input: RunCommandInput, context: ToolCallContext) {
    const wantsHost = this.check(input)
    const timeout = normalizedTimeout(input.timeout)
    const place = await this.findPlace(input, context)
    const hasFullAccess = this.options.approvalMode === 'full_access'
    // Stays undefined when no host access was asked for. With full access the lookup is skipped,
    // as the command goes to the host anyway.
    const retry = wantsHost && !hasFullAccess ? await this.findRetry(input, context, place) : undefined
    const retryOf = retry?.valid ? retry.retryOf : undefined
    // A retry that matches no failure doesn't end the call. It goes on as a normal one, and this
    // flag tells the model that its fields had no effect.
    const ignoredHostRetryFields = retry && !retry.valid ? { ignoredHostRetryFields: true } : {}

    // People have allowed one run outside, not another one inside. With full access they have allowed all others, too.
    if (context.approved && context.approvalRetryOf && !retryOf && !hasFullAccess) {
      // The reason that the lookup gave comes first, such as an expired failure. The general
      // message serves when the call carries no retry fields, so that no lookup was made.
      const problem = retry && !retry.valid ? retry.error : undefined
      throw new Error(problem ?? 'The approved sandbox failure is no longer available.')
    }
    // A ready room is left only with a valid retry. With no room, or with full access, `sandbox`
    // is undefined and the call falls through to the host.
    if (place.sandbox && !retryOf)
      return { ...(await this.runInSandbox(input, context, place, timeout)), ...ignoredHostRetryFields }
    const approvalSource = await this.approve(input, context, place.cwd, retryOf)
    const run = { ...place, timeout, approvalSource, retryOf }
    return { ...(await this.runOnHost(input, context, run)), ...ignoredHostRetryFields }
  }

  /** Whether the call asks to leave the sandbox. */
  private check({
    command,
    workdir,
    shell,
    sandbox_permissions: permissions,
    justification,
  }: RunCommandInput): boolean {
    // Trimming serves the test alone. The command is passed on unchanged, because a retry and an
    // approval are compared with its exact text.
    if (!command.trim()) throw new Error('command must not be empty')
    if (workdir !== undefined && !workdir.trim()) throw new Error('workdir must not be empty')
    if (shell !== undefined && shell !== this.shell) throw new Error(`run_command uses ${this.shell} on this platform`)
    // Neither field means an ordinary call, both mean a retry, and one alone is refused below.
    if (permissions === undefined && justification === undefined) return false
    if (permissions === undefined || justification === undefined)
      throw new Error('sandbox_permissions and justification must be provided together for a host retry')
    if (!justification.trim()) throw new Error('justification must be a non-empty sentence')
    if (justification.length > MAX_JUSTIFICATION_LENGTH)
      throw new Error(`justification must not exceed ${MAX_JUSTIFICATION_LENGTH} characters`)
    return true
  }

  /** A sandbox that can't be made is no failure: the command then goes the way of the user's machine. */
  private async findPlace({ workdir }: RunCommandInput, { abortSignal }: ToolCallContext): Promise<Place> {
    const { provider, ensureSandbox, workingDirectories, approvalMode } = this.options
    const isReady = (await ensureSandbox?.().catch(() => undefined))?.success ?? false
    // Making the room can take a while, and its errors are swallowed above, so a stop in the
    // meantime has to be noticed here.
    abortSignal?.throwIfAborted()
    // Without a status the room's own folder is just unknown, which matters only if no other
    // folder is given.
    const status = isReady ? await provider?.getStatus().catch(() => undefined) : undefined
    // Full access leaves the room out even when it is ready. Its status is still read above, so
    // its folder can serve as the base on the host.
    const sandbox = isReady && this.shell === 'bash' && approvalMode !== 'full_access' ? provider : undefined
    // The sandbox may have refused a folder that people chose, and a retry outside must find the place of the failure.
    const [folder] = sandbox?.getAcceptedExtraWritableDirs() ?? workingDirectories
    // With no accepted folder and a room at /room, the base is /room. Without a room it is the
    // first chosen folder, if there is one.
    const baseCwd = folder ?? status?.workingDirectory ?? undefined
    const cwd = await platform.resolveUserExecCwd({ cwd: workdir, baseCwd })
    return { sandbox, baseCwd, cwd }
  }

  /**
   * Only an approved call names the reference that people agreed to. Otherwise the platform has to
   * find the failure by chat, command, folder and shell, so a change in one of these changes what
   * is looked up.
   */
  private findRetry({ command }: RunCommandInput, { approved, approvalRetryOf }: ToolCallContext, { cwd }: Place) {
    const { sessionId } = this.options
    const retryOf = approved ? approvalRetryOf : undefined
    return platform.resolveCommandRetry({ sessionId, retryOf, command, cwd, shell: this.shell })
  }

  private async runInSandbox(
    { command, workdir }: RunCommandInput,
    { toolCallId, abortSignal }: ToolCallContext,
    { sandbox, baseCwd }: Place,
    timeout: number,
  ) {
    const { sessionId } = this.options
    // The folder goes in as the model wrote it, else the base. The resolved `cwd` serves the retry
    // lookup and the host.
    const directory = workdir ?? baseCwd
    if (!sandbox || !directory) throw new Error('No sandbox working directory is available')
    const call = { command, shell: this.shell, workdir: directory, timeout, toolCallId }
    // The second argument is what a stop does and the third is the run itself. Both carry the same
    // call id, so the stop reaches this command and no other.
    const result = await withStop(
      abortSignal,
      () => platform.sandboxKill({ sessionId, toolCallId }),
      () => sandbox.runCommand(call),
    )
    // A command that fails is a result, not an error. The retry reference is reduced to a flag
    // here, so it never reaches the model through this result.
    return {
      success: result.exitCode === 0,
      exitCode: result.exitCode,
      ...compactCommandOutput(result),
      cwd: result.cwd ?? directory,
      sandboxed: true,
      ...(result.sandbox?.denied && { sandboxDenied: true }),
      ...(result.retryOf && { retryAvailable: true }),
    }
  }

  private approve(
    { command, justification }: RunCommandInput,
    context: ToolCallContext,
    workdir: string,
    retryOf: string | undefined,
  ): Promise<UserExecRequest['approvalSource']> {
    const { toolCallId } = context
    // A valid retry asks people even in smart mode. Once they have approved this command and
    // folder, the call goes on below, where the same test yields `user`. A justification is
    // present whenever there is a reference, as both fields are required together.
    if (retryOf && justification && !isApprovedFor(context, command, workdir))
      throw new CommandEscalationApprovalPausedError({ toolCallId, command, retryOf, justification, workdir })
    return approveHostRun(this.options, 'run_command', command, workdir, context)
  }

  private async runOnHost(
    { command }: RunCommandInput,
    context: ToolCallContext,
    run: Place & Pick<UserExecRequest, 'timeout' | 'approvalSource' | 'retryOf'>,
  ) {
    const { sessionId } = this.options
    const { toolCallId, abortSignal } = context
    const { cwd, baseCwd, timeout, approvalSource, retryOf } = run
    const call = { sessionId, toolCallId }
    // Cancelling uses the same chat and call ids as the run, which is how the platform can tell
    // which process is meant.
    const result = await withStop(
      abortSignal,
      () => platform.cancelUserExec(call),
      () =>
        platform.userExec({
          ...call,
          command,
          cwd,
          baseCwd,
          timeout,
          approvalSource,
          ...(retryOf && { retryOf, shell: this.shell }),
          injectBundledNode: true,
        }),
    )
    // This throws in every case, so no result is returned for a command that the platform sent
    // back.
    if (result.needsApproval) return askForSentBack(this.options, command, cwd, context)
    // Here the platform says whether the run succeeded, whereas in the sandbox that is read from
    // the exit code.
    return {
      success: result.success,
      exitCode: result.exitCode,
      ...compactCommandOutput(result),
      cwd: result.cwd ?? cwd,
      sandboxed: false,
      ...(result.cancelled && { cancelled: true }),
    }
  }
}
