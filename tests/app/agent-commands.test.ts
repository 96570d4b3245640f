// An agent runs commands and looks at what they have made, in the real window.
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import { type ModelService, startModelService } from '../services/model-service'
import type { Reply } from '../services/replies'
import { ChatPage } from './chat-page'
import { until } from './desktop'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

let models: ModelService
let program: Program
let chat: ChatPage
/**
 * Whether commands can run in a sandbox on this machine. The first test needs one, and the second
 * counts its requests by it.
 */
let hasSandbox: boolean

beforeAll(async () => {
  models = await startModelService()
  program = await startProgram({ env: { PARLANE_ORVENNA_ORIGIN: models.origin } })
  chat = new ChatPage(program.page)
  const ask = () => (globalThis as any).parlaneBridge.invoke('sandbox:check-availability')
  hasSandbox = (await program.page.evaluate(ask)).available
  // The chats differ in how commands are approved. The last one lets them run without a question,
  // since its test clicks no approval, and it begins with a summary and a reply that can be
  // written anew.
  await storeChats(program.page, [
    { id: 'work', name: 'Work', settings: WORK_MODE },
    { id: 'careful', name: 'Careful', settings: { ...WORK_MODE, commandApprovalMode: 'always_ask' } },
    {
      id: 'summarised',
      name: 'Summarised',
      settings: { ...WORK_MODE, commandApprovalMode: 'full_access' },
      messages: [
        { id: 's', role: 'assistant', isSummary: true, contentParts: [{ type: 'text', text: 'They test a clock.' }] },
        { id: 'r', role: 'assistant', contentParts: [{ type: 'text', text: 'Tick' }] },
      ],
    },
  ])
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
})

/**
 * Leaves out requests that offer the model no tools, so this is the latest one of the agent at
 * work, or undefined before there was any.
 */
const lastAsked = () =>
  models.requests.flatMap(({ asked }) => asked ?? []).findLast(({ toolNames }) => toolNames.length)

/**
 * Counts by the same rule as lastAsked.
 */
const countRequests = () => models.requests.filter(({ asked }) => asked?.toolNames.length).length

/**
 * The replies are queued before the question is sent, so that they lie ready when the first
 * request comes. Each answers one request: after a tool call, the next request brings its result
 * and takes the next reply.
 */
async function work(session: string, question: string, ...replies: Reply[]): Promise<void> {
  await program.page.evaluate(id => location.assign(`#/session/${id}`), session)
  for (const reply of replies) models.script(reply)
  await program.page.getByTestId('message-input').waitFor()
  await chat.send(question)
}

test('a model draws a chart with a command and looks at it', async ({ skip }) => {
  if (!hasSandbox) skip() // Then every command asks, as below.
  // It has double quotes but no single ones, so the command can wrap it in single quotes as it is.
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><rect width="40" height="20"/></svg>'
  await work(
    'work',
    'Draw a chart',
    [{ toolCall: 'run_command', input: { command: `echo '${svg}' > chart.svg && wc -c < chart.svg` } }],
    [{ toolCall: 'view_image', input: { file_path: 'chart.svg' } }],
    'A black bar.',
  )
  await chat.see(messages => messages.at(-1)?.text.includes('A black bar.') ?? false)
  // The last request repeats the conversation so far, so the results of both tools are in it, in
  // the order of the calls.
  const messages = lastAsked()?.messages ?? []
  const told = messages.filter(({ role }) => role === 'tool').map(({ text }) => text)
  // echo adds a line break: the 99 characters of the drawing make a file of 100 bytes, which wc
  // reports.
  expect(told[0]).toMatch(new RegExp(`^Exit code: 0\\n\\nWorking directory: .*\\n\\nStdout:\\n${svg.length + 1}\\n`))
  expect(told[1]).toContain('Viewed image: chart.svg')
  // The picture has to reach the model exactly once, in whichever message it is.
  expect(messages.reduce((sum, { pictures }) => sum + pictures, 0)).toBe(1)
})

test('a command that the room refuses leaves it only with the user', async () => {
  // Lies in the home folder, and the time in its name keeps it from existing beforehand.
  const made = join(homedir(), `.parlane-test-${Date.now()}`)
  const call = { command: `touch ${made}` }
  const retry = { ...call, sandbox_permissions: 'danger-full-access', justification: 'It has to' }
  // The requests of earlier tests are in the same list, so only the difference counts.
  const before = countRequests()
  await work(
    'careful',
    'Make a file',
    [{ toolCall: 'run_command', input: call }],
    [{ toolCall: 'run_command', input: retry }],
  )
  // Without a room the first call waits already.
  await until(async () => countRequests() === before + (hasSandbox ? 2 : 1))
  // With a sandbox, the first request brings the call that fails and the second the retry, which
  // waits for the user. Nobody allows it, so no third request follows and the file must not exist.
  await chat.see(messages => messages.at(-1)?.role === 'assistant' && !messages.at(-1)?.generating)
  expect(existsSync(made)).toBe(false)
  if (hasSandbox) expect(lastAsked()?.messages.at(-1)?.text).toContain('The command failed in the sandbox.')
})

test('a reply that is written anew in its old place runs its commands anew, though the service numbers them the same', async () => {
  await program.page.evaluate(() => location.assign('#/session/summarised'))
  await program.page.getByText('Tick').waitFor()
  const told: string[] = []
  // The clock gives nanoseconds, so a result kept from the first run would show up as the same
  // number in the second. The third command differs and has to give its own output.
  for (const command of ['date +%s%N', 'date +%s%N', 'echo late']) {
    // A new text for each round, so that the wait below can't be satisfied by the reply that is
    // being replaced.
    const answer = `Written ${told.length}`
    // The id stays the same in all three rounds; it must not be enough to recognise a call as
    // done.
    models.script([{ toolCall: 'run_command', id: 'call_0', input: { command } }])
    models.script(answer)
    await program.page.getByTestId(TestId.message.item).last().hover()
    await program.page.getByTestId(TestId.message.actionBarRetry).last().click()
    // The first round replaces a plain text and isn't asked about. Later the reply contains a
    // command, and the retry has to be confirmed.
    if (told.length) await program.page.getByRole('button', { name: 'Retry whole message' }).click()
    await chat.see(([reply]) => reply?.text.includes(answer) === true && !reply.generating)
    // The dot stops at the end of the line, so this takes the first line of the output. If there
    // is none, the empty string fails the check below.
    told.push(/Stdout:\n(.*)/.exec(lastAsked()?.messages.at(-1)?.text ?? '')?.[1] ?? '')
  }
  expect(told).toEqual([expect.stringMatching(/^\d+$/), expect.stringMatching(/^\d+$/), 'late'])
  expect(told[1]).not.toBe(told[0])
})
