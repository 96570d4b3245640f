// With a scripted model that judges commands.
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatCallOptions } from '../../../../shared/models/call/model-call'
import type { Message } from '../../../../shared/session/message'
import { CommandEscalationApprovalPausedError } from '../../../core/pauses/approvals'
import { getToolCallPause } from '../../../core/pauses/pause-reasons'
import { currentModelFactory } from '../../../models/dependencies/create-model'
import { setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { type CommandAssessment, generateCommandExplanation } from './assess-command'
import { requestFileMutationApproval, requestUserExecApproval } from './request-approval'

/**
 * The one answer that lets a command through: approve, with no risk named. Other tests spoil a
 * single field of it.
 */
const harmless: CommandAssessment = { decision: 'approve', summary: 'Makes a file', reason: 'As asked', riskFlags: [] }
const call = (args: unknown, toolName = 'submit_command_assessment') => ({ type: 'tool-call', toolName, args })

/**
 * What the scripted model replies with, and what it was asked. The model reads answer when it is
 * called, so a test may replace it after the setup.
 */
let answer: unknown[]
let messages: Message[]
let asked: { messages: unknown[]; options: ChatCallOptions }[]

beforeEach(() => {
  answer = [call(harmless)]
  asked = []
  messages = []
  vi.spyOn(platform, 'getPlatform').mockResolvedValue('linux')
  vi.spyOn(platform, 'getVersion').mockResolvedValue('1')
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({
    isSupportSystemMessage: () => true,
    isSupportVision: () => false,
    async chat(messages: unknown[], options: ChatCallOptions) {
      asked.push({ messages, options })
      return { contentParts: answer }
    },
  } as any)
  // The language de is what puts Deutsch into the policy that the model gets.
  setRendererApplication({
    settings: { getSettings: () => ({ language: 'de' }) },
    sessionQueryBridge: { getSession: async () => ({ id: 'chat', name: '', messages }) },
  } as any)
})

/**
 * Turns each outcome into one value to compare: the string that tells why the command may run, the
 * reason of the pause if people are to be asked, or the error itself if it is no pause. Nothing is
 * thrown, so a test must look at the value to notice a failure.
 */
function decide(command: string, signal?: AbortSignal, hasFolders = false, isSentBack = false) {
  // Uses the real assessment with only the model behind it scripted, so parsing and formatting are
  // tested along with the approval.
  const generateExplanation = (text: string, userContext: string, stop?: AbortSignal) =>
    generateCommandExplanation({ provider: 'a', modelId: 'b' }, 'chat', text, userContext, stop)
  const assessor = { userContext: 'Make notes', generateExplanation }
  return requestUserExecApproval({
    sessionId: 'chat',
    hasFolders,
    toolCallId: 'call',
    command,
    shell: 'bash',
    workdir: '/project',
    assessor,
    signal,
    isSentBack,
  }).catch(error => getToolCallPause(error)?.pauseReason ?? error)
}

test('what only reads runs without a model being asked', async () => {
  expect(await decide('ls -la')).toBe('whitelist')
  // The empty list proves that the model was never called, which the result alone would not show.
  expect(asked).toEqual([])
})

test('a model that finds a simple command harmless lets it run', async () => {
  expect(await decide('touch notes.txt')).toBe('ai')
  const [{ messages, options }] = asked as [(typeof asked)[0]]
  expect(options).toMatchObject({ maxSteps: 1, sessionId: 'chat' })
  expect(JSON.stringify(messages[0])).toContain('Deutsch')
  // The user message is itself JSON text, and turning the whole message into JSON escapes its
  // quotes once more. The expected text is therefore encoded a second time too.
  expect(JSON.stringify(messages[1])).toContain(
    JSON.stringify('{"userContext":"Make notes","command":"touch notes.txt"}'),
  )
})

test('its yes counts for nothing where others may have had a hand in the command, or in what it runs', async () => {
  // The model still says yes, and its words with the check mark reach the user, but only as an
  // explanation to the question.
  const asks = { type: 'user_exec_approval', command: 'make test', explanation: 'Makes a file\n✅ As asked' }
  expect(await decide('make test')).toBe('ai')
  // Folders of the chat are enough to turn the same command from running into asking.
  expect(await decide('make test', undefined, true)).toMatchObject(asks)
  const file = { id: 'f', name: 'a.pdf', fileType: '' }
  // Now without folders, but with a file attached to a message of the chat.
  messages = [{ id: 'u', role: 'user', contentParts: [], files: [file] }]
  expect(await decide('make test')).toMatchObject(asks)
  // The attached file takes away only the model's say: a command that just reads still runs by the
  // whitelist.
  expect(await decide('ls')).toBe('whitelist')
})

test('a command that is sent back asks with the words of the model, whatever its text allows', async () => {
  // The warning comes first, then summary and reason on their own lines. The reason has no check
  // mark here, although the model approved.
  const explanation = expect.stringMatching(/^⚠️ Here it may .*\nMakes a file\nAs asked$/)
  // One command that the whitelist would let run and one that the model would: both have to ask.
  for (const command of ['ls', 'touch notes.txt'])
    expect(await decide(command, undefined, false, true)).toMatchObject({ command, explanation })
})

const explained = (text: string) => ({ explanation: text })
/**
 * The question is still put to the user, only with a note that no explanation could be had.
 */
const unexplained = { explanationError: true }

test.each([
  ['it can do harm, whatever the model says', 'rm -rf build', [call(harmless)], explained('Makes a file\n✅ As asked')],
  [
    'the model names a risk',
    'touch a',
    [call({ ...harmless, riskFlags: ['network'] })],
    explained('Makes a file\n⚠️ As asked'),
  ],
  ['the model answers twice', 'touch a', [call(harmless), call(harmless)], unexplained],
  ['the model only talks', 'touch a', [{ type: 'text', text: 'approve' }], unexplained],
  ['the model calls something else', 'touch a', [call(harmless, 'approve')], unexplained],
  ['the answer lacks its reason', 'touch a', [call({ ...harmless, reason: '' })], unexplained],
])('people decide when %s', async (_, command, parts, explanation) => {
  answer = parts
  // toEqual covers the whole reason, so a failed assessment must not bring along an explanation,
  // nor a good one an error flag.
  expect(await decide(command)).toEqual({ type: 'user_exec_approval', command, workdir: '/project', ...explanation })
})

test('a stop is no question to the user', async () => {
  const stop = new AbortController()
  stop.abort()
  // An AbortError carries no pause, so decide hands back the error itself. Had the stop been taken
  // for a failed assessment, a user_exec_approval would stand here.
  expect(await decide('touch a', stop.signal)).toMatchObject({ name: 'AbortError' })
})

test('the other pauses are known by what they are stored as', () => {
  const stats = { mode: 'write' as const, addedLines: 3, removedLines: 0 }
  // Catches what is thrown at once and reads the pause from it. If nothing is thrown, the plain
  // return value comes back and the match below fails.
  const stored = (run: () => unknown) => {
    try {
      return run()
    } catch (error) {
      return getToolCallPause(error)
    }
  }
  expect(stored(() => requestFileMutationApproval({ toolCallId: 'call' }, 'Write file: a', () => stats))).toMatchObject(
    {
      toolCallId: 'call',
      pauseReason: { type: 'file_mutation_approval', title: 'Write file: a', stats },
    },
  )
  const retry = {
    toolCallId: 'call',
    command: 'make',
    retryOf: 'first',
    justification: 'Needs a server',
    workdir: '/project',
  }
  // The error is only built, not thrown: the pause is read from the object itself.
  expect(getToolCallPause(new CommandEscalationApprovalPausedError(retry))).toMatchObject({
    pauseReason: { type: 'command_escalation_approval', retryOf: 'first', justification: 'Needs a server' },
  })
})
