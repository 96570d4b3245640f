/*
 * Runs the command tools against a mocked platform and checks where a command ends up, in which
 * folder and by whose approval. Most tests go through one helper that builds the tool with a
 * working sandbox and smart approval, then override the one thing they are about. Two mocks stand
 * for the sandbox and the host, and their calls show which way was taken. The last tests cover the
 * older `user_exec` tool, the cutting of long outputs and the ids that tell repeated calls apart.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { createMessage } from '../../../../shared/session/message'
import { UserExecApprovalPausedError } from '../../../core/pauses/approvals'
import { getToolCallPause } from '../../../core/pauses/pause-reasons'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { LocalSandboxProvider } from '../../sandbox/sandbox-provider'
import type { ToolCallContext } from '../tool-group'
import type { HostApproval } from './approve-host-run'
import { compactCommandOutput, formatRunCommandOutput } from './command-output'
import { buildRunCommandTool, type RunCommandInput, type RunCommandOptions } from './run-command-tool'
import { startCallsAnew, withUniqueCallIds } from './unique-calls'
import { buildUserExecTool } from './user-exec-tool'

/**
 * Shared by all tests and reset before each one, so that calls counted in one test don't leak into
 * the next.
 */
const inSandbox = vi.fn()
const onHost = vi.fn()
const requestSmartApproval = vi.fn()

beforeEach(() => {
  setRendererApplication({ settings: { getSettings: () => ({}) } } as any)
  // The outputs differ, `in` here and `out` on the host, so a result alone shows where the command
  // ran.
  inSandbox.mockReset().mockResolvedValue({ stdout: 'in', stderr: '', exitCode: 0, cwd: '/room' })
  onHost.mockReset().mockResolvedValue({ success: true, stdout: 'out', stderr: '', exitCode: 0, cwd: '/project' })
  requestSmartApproval.mockReset().mockResolvedValue('ai')
  vi.spyOn(platform, 'sandboxRunCommand').mockImplementation(inSandbox)
  vi.spyOn(platform, 'userExec').mockImplementation(onHost)
  vi.spyOn(platform, 'sandboxStatus').mockResolvedValue({ workingDirectory: '/room' } as never)
  // An explicit folder wins over the base, and /home appears only when neither is known. That is
  // why tests without a sandbox expect /home.
  vi.spyOn(platform, 'resolveUserExecCwd').mockImplementation(async ({ cwd, baseCwd }) => cwd ?? baseCwd ?? '/home')
  // By default no earlier failure is found, so a test of a retry has to supply one.
  vi.spyOn(platform, 'resolveCommandRetry').mockResolvedValue({ valid: false, error: 'Nothing failed' })
})

/**
 * Options are spread last and can replace each default, even with undefined.
 */
function run(
  input: Partial<RunCommandInput> = {},
  options: Partial<RunCommandOptions> = {},
  context: Partial<ToolCallContext> = {},
) {
  const { tools } = buildRunCommandTool({
    sessionId: 'chat',
    system: 'linux',
    provider: new LocalSandboxProvider(),
    ensureSandbox: async () => ({ success: true }),
    workingDirectories: [],
    approvalMode: 'smart',
    requestSmartApproval,
    ...options,
  })
  // The tool is called directly, so the input schema isn't applied and the tool's own checks have
  // to refuse bad input.
  const execute = tools.run_command?.execute as (input: RunCommandInput, context: ToolCallContext) => Promise<any>
  return execute({ command: 'make', ...input }, { toolCallId: 'a', ...context })
}

test('a command runs in the sandbox unasked, and on the user’s machine where there is none', async () => {
  expect(await run()).toEqual({ success: true, exitCode: 0, stdout: 'in', stderr: '', cwd: '/room', sandboxed: true })
  expect(requestSmartApproval).not.toHaveBeenCalled()
  // Two ways to have no sandbox: Windows, although its room would be ready, and a room that can't
  // be made.
  for (const none of [{ system: 'win32' }, { ensureSandbox: async () => ({ success: false }) }])
    expect(await run({}, { ...none, workingDirectories: ['/project'] })).toMatchObject({
      sandboxed: false,
      stdout: 'out',
    })
  expect(inSandbox).toHaveBeenCalledTimes(1)
  // No timeout was given, so this also pins the default of 120,000 milliseconds.
  expect(onHost).toHaveBeenCalledWith(
    expect.objectContaining({ approvalSource: 'ai', cwd: '/project', timeout: 120_000 }),
  )
})

test('a command runs where the sandbox lets it write, and a retry outside finds it there', async () => {
  const provider = new LocalSandboxProvider()
  // Stands for a sandbox that refused both chosen folders; the first round must then use its own
  // folder, /room.
  const accepted = vi.spyOn(provider, 'getAcceptedExtraWritableDirs').mockReturnValue([])
  const retry = { sandbox_permissions: 'danger-full-access', justification: 'Needs a server' }
  const options = { provider, workingDirectories: ['/home/me', '/project'] }
  for (const folder of ['/room', '/project']) {
    // The lookup finds no failure, so the call still runs in the sandbox, and one call shows both
    // the folder of the run and that of the lookup.
    await run(retry, options)
    expect(inSandbox).toHaveBeenLastCalledWith(expect.objectContaining({ workdir: folder }))
    expect(platform.resolveCommandRetry).toHaveBeenLastCalledWith(expect.objectContaining({ cwd: folder }))
    // From the second round on the sandbox accepts /project, which then comes before its own
    // folder.
    accepted.mockReturnValue(['/project'])
  }
  // With full access the sandbox's list no longer counts, so the first chosen folder is used,
  // though the sandbox refused it.
  await run({}, { ...options, approvalMode: 'full_access' })
  expect(onHost).toHaveBeenLastCalledWith(expect.objectContaining({ cwd: '/home/me' }))
})

/**
 * The key has to be there with undefined: leaving it out would keep the helper's working default.
 */
const noSandbox = { ensureSandbox: undefined }

// No folder is given and there is no room, so each command runs in /home. An approval counts only
// if both its command, `make`, and that folder agree.
test.each([
  ['always_ask', {}, 'paused'],
  ['full_access', {}, 'full_access'],
  ['always_ask', { approved: true, approvalPreview: 'make', approvalWorkdir: '/home' }, 'user'],
  // People have seen another folder, or another command.
  ['always_ask', { approved: true, approvalPreview: 'make', approvalWorkdir: '/other' }, 'paused'],
  ['always_ask', { approved: true, approvalPreview: 'ls', approvalWorkdir: '/home' }, 'paused'],
  ['smart', {}, 'ai'],
] as const)('outside of it, in mode %s with %j, it is %s', async (approvalMode, context, expected) => {
  const running = run({}, { ...noSandbox, approvalMode }, context)
  if (expected === 'paused') {
    // The rejection is caught as a value. Had the command run instead, there would be no pause in
    // it and this would fail.
    expect(getToolCallPause(await running.catch(error => error))?.pauseReason).toMatchObject({
      type: 'user_exec_approval',
    })
    expect(onHost).not.toHaveBeenCalled()
  } else {
    await running
    expect(onHost.mock.calls[0]?.[0].approvalSource).toBe(expected)
  }
})

// Smart approval lets the command through at first, then the host sends it back. The mock answers
// `ai` the second time too, and still the call must end in a pause.
test('a command that its folder makes more of asks after all', async () => {
  onHost.mockResolvedValue({ success: false, stdout: '', stderr: '', exitCode: null, needsApproval: true })
  const error = await run({ command: 'git status' }, noSandbox).catch(error => error)
  expect(getToolCallPause(error)?.pauseReason).toMatchObject({ command: 'git status', workdir: '/home' })
})

test('a command that is sent back keeps the words that help people to decide', async () => {
  onHost.mockResolvedValue({ success: false, stdout: '', stderr: '', exitCode: null, needsApproval: true })
  const pause = { toolCallId: 'a', command: 'git status', workdir: '/home', explanation: 'Shows changes' }
  // Only the fifth argument tells the second request from the first. The pause thrown here has to
  // arrive as it is, since the plain one that would follow has no explanation.
  requestSmartApproval.mockImplementation(async (...[, , , , isSentBack]) => {
    if (isSentBack) throw new UserExecApprovalPausedError(pause)
    return 'whitelist'
  })
  const error = await run({ command: 'git status' }, noSandbox).catch(error => error)
  expect(getToolCallPause(error)?.pauseReason).toMatchObject({ explanation: 'Shows changes' })
})

// With full access no retry is looked up, so the approved reference stays unresolved. That must
// not stop the call here, as it would in the other modes.
test('a retry that people allow runs also when they have switched to full access meanwhile', async () => {
  const retry = { sandbox_permissions: 'danger-full-access', justification: 'Needs a server' }
  const approved = { approved: true, approvalPreview: 'make', approvalWorkdir: '/room', approvalRetryOf: 'r1' }
  expect(await run(retry, { approvalMode: 'full_access' }, approved)).toMatchObject({ sandboxed: false, stdout: 'out' })
})

// Follows a retry through its whole life: the failure, the question to people, the approved run,
// and the same approval once the failure is gone.
test('after a failure in the sandbox people can let the very same command out', async () => {
  inSandbox.mockResolvedValue({ stdout: '', stderr: 'EACCES', exitCode: 1, retryOf: 'r1', sandbox: { denied: true } })
  const failed = await run()
  expect(formatRunCommandOutput(failed)).toMatch(
    /blocked by the file sandbox\.\n\n.*sandbox_permissions="danger-full-access"/,
  )
  // The model learns that a retry is possible, but not the reference itself.
  expect(JSON.stringify(failed)).not.toContain('r1')

  const retry = { sandbox_permissions: 'danger-full-access', justification: 'Needs a server' }
  vi.spyOn(platform, 'resolveCommandRetry').mockResolvedValue({ valid: true, retryOf: 'r1' })
  // Smart approval would have answered `ai`, but a retry still pauses with a question of its own.
  const pause = getToolCallPause(await run(retry).catch(error => error))?.pauseReason
  expect(pause).toMatchObject({ type: 'command_escalation_approval', retryOf: 'r1', workdir: '/room' })
  const approved = { approved: true, approvalPreview: 'make', approvalWorkdir: '/room', approvalRetryOf: 'r1' }
  await run(retry, {}, approved)
  // The shell goes along only with a retry.
  expect(onHost).toHaveBeenCalledWith(expect.objectContaining({ retryOf: 'r1', shell: 'bash', approvalSource: 'user' }))

  vi.spyOn(platform, 'resolveCommandRetry').mockResolvedValue({ valid: false, error: 'Expired' })
  // The approval was for a run outside, so the command must not quietly run in the sandbox
  // instead.
  await expect(run(retry, {}, approved)).rejects.toThrow('Expired')
  // The same fields without an approval are harmless: the command runs in the sandbox, with a
  // note.
  expect(formatRunCommandOutput(await run(retry))).toContain('Host retry fields were ignored')
  // The one host run is the approved retry; neither of the two later calls got there.
  expect(onHost).toHaveBeenCalledTimes(1)
})

// The helper fills in a valid command, so each row has one fault. The long justification is one
// character over the limit of 1000.
test.each([
  [{ command: ' ' }, 'command must not be empty'],
  [{ workdir: '' }, 'workdir must not be empty'],
  [{ shell: 'powershell' }, 'run_command uses bash on this platform'],
  [{ justification: 'x' }, 'must be provided together'],
  [{ sandbox_permissions: 'danger-full-access', justification: 'x'.repeat(1001) }, 'must not exceed 1000'],
  [{ timeout: 0 }, 'timeout must be a positive number'],
])('%# is refused before anything runs', async (input, message) => {
  await expect(run(input)).rejects.toThrow(message)
  expect(inSandbox).not.toHaveBeenCalled()
})

test('a stop reaches the command where it runs', async () => {
  const kill = vi.spyOn(platform, 'sandboxKill').mockResolvedValue({ killed: true })
  const stop = new AbortController()
  // The stop comes while the command is running, so the kill has to be sent for a call that has
  // already begun.
  inSandbox.mockImplementation(async () => {
    stop.abort()
    return { stdout: '', stderr: '', exitCode: 1 }
  })
  await run({}, {}, { abortSignal: stop.signal })
  expect(kill).toHaveBeenCalledWith({ sessionId: 'chat', toolCallId: 'a' })
})

test('a command that was stopped on its way never runs', async () => {
  const stop = new AbortController()
  // The stop falls after the check that follows the room's preparation, so in the first round it
  // must be noticed just before the command would start. In the second round the signal is already
  // aborted from the outset.
  vi.spyOn(platform, 'resolveUserExecCwd').mockImplementation(async () => {
    stop.abort()
    return '/home'
  })
  for (const place of [{}, noSandbox]) await expect(run({}, place, { abortSignal: stop.signal })).rejects.toThrow()
  expect([...inSandbox.mock.calls, ...onHost.mock.calls]).toEqual([])
})

// The older tool has no sandbox, and its result names neither a folder nor a place. It shares the
// approval rules, so the same modes and approvals are tried on it.
test('older chats run commands on the user’s machine by another name, and only what people or rules allow', async () => {
  const runOld = (options: Partial<HostApproval> = {}, context: Partial<ToolCallContext> = {}) => {
    const approval = { approvalMode: 'smart' as const, requestSmartApproval, ...options }
    const { tools } = buildUserExecTool({ ...approval, sessionId: 'chat', workingDirectory: '/project' })
    return (tools.user_exec as any).execute({ command: 'make' }, { toolCallId: 'a', ...context })
  }
  expect(await runOld()).toEqual({ success: true, exitCode: 0, stdout: 'out', stderr: '' })
  await runOld({ approvalMode: 'full_access' })
  await runOld({ approvalMode: 'always_ask' }, { approved: true, approvalPreview: 'make', approvalWorkdir: '/project' })
  expect(onHost.mock.calls.map(([{ approvalSource }]) => approvalSource)).toEqual(['ai', 'full_access', 'user'])

  const moved = { approved: true, approvalPreview: 'make', approvalWorkdir: '/elsewhere' }
  await expect(runOld({ approvalMode: 'always_ask' }, moved)).rejects.toThrow(UserExecApprovalPausedError)
  // The host can send a command back here as well, after smart approval let it through.
  onHost.mockResolvedValue({ needsApproval: true })
  await expect(runOld()).rejects.toMatchObject({ command: 'make', workdir: '/project' })
})

// With room for 12,000 characters, 5,000 and 6,000 stay whole. A single output may take all of it,
// and two long ones get 6,000 each.
test('long outputs share the room that there is', () => {
  const lengths = (stdout: number, stderr: number) => {
    const output = compactCommandOutput({ stdout: 'x'.repeat(stdout), stderr: 'x'.repeat(stderr) })
    return [output.stdout.length, output.stderr.length]
  }
  expect([lengths(5000, 6000), lengths(20_000, 0), lengths(10_000, 10_000)]).toEqual([
    [5000, 6000],
    [12_000, 0],
    [6000, 6000],
  ])
})

// The service reuses `call_0`, so the id that a tool sees is made of the message, that id and a
// number.
test('calls that a service numbers anew are told apart, and one that waited is the same again', async () => {
  const ids: string[] = []
  const tools = {
    look: {
      execute: async (_: unknown, { toolCallId, approved }: ToolCallContext) => {
        ids.push(toolCallId)
        // Only the second call pauses, and only while it isn't approved, so that it can be resumed
        // below.
        if (!approved && ids.length === 2) throw new UserExecApprovalPausedError({ toolCallId, command: 'ls' })
      },
    },
  } as never
  const reply = { ...createMessage('assistant'), id: 'reply' }
  const look = (message = reply, approved = false) =>
    (withUniqueCallIds(tools, message) as any).look.execute({}, { toolCallId: 'call_0', approved })
  await look()
  const ended = { type: 'tool-call' as const, state: 'result' as const, toolCallId: 'call_0', toolName: 'look' }
  const goingOn = { ...reply, contentParts: [ended] }
  const error = await look(goingOn).catch((error: unknown) => error)
  // The pause must name the service's own id again, or it couldn't be matched to the call in the
  // message.
  expect(getToolCallPause(error)?.toolCallId).toBe('call_0')
  // The finished call counts and the paused one doesn't, so the resumed call gets number 1 again,
  // as before its pause.
  await look({ ...reply, contentParts: [ended, { ...ended, state: 'paused' as const }] }, true)
  await look({ ...reply, id: 'other' })
  expect(ids).toEqual(['reply:call_0:0', 'reply:call_0:1', 'reply:call_0:1', 'other:call_0:0'])

  ids.length = 0
  // Each round writes the reply anew and then resumes its call. The resumed message isn't the one
  // that `startCallsAnew` returned, yet it has to get the same id.
  for (let writing = 0; writing < 2; writing++) {
    await look(startCallsAnew(goingOn))
    await look({ ...reply, contentParts: [{ ...ended, state: 'paused' as const }] }, true).catch(() => {})
  }
  const [first, firstAgain, second, secondAgain] = ids
  expect([firstAgain, secondAgain]).toEqual([first, second])
  // Both rounds differ from each other and from the very first call, so a rewritten reply never
  // takes over an old id.
  expect(new Set([first, second, 'reply:call_0:0']).size).toBe(3)
})
