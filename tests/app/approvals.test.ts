// People decide on what a model wants to run, in the real window.
import { existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest'
import type { Message, MessageToolCallPart, ToolCallPauseReason } from '../../src/shared/session/message'
import type { SessionSettings } from '../../src/shared/settings/session-settings'
import { type ModelService, startModelService } from '../services/model-service'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { type StoredChat, storeChats, WORK_MODE } from './stored-chats'

let models: ModelService
let program: Program
let chat: ChatPage

beforeAll(async () => {
  models = await startModelService()
  await start()
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
})

async function start(userData?: string): Promise<void> {
  program = await startProgram({ userData, env: { PARLANE_ORVENNA_ORIGIN: models.origin } })
  chat = new ChatPage(program.page)
}

const bar = () => program.page.getByTestId('tool-call-action-bar')
const input = () => program.page.getByTestId('message-input')

const waiting = (toolCallId: string, command: string, more: Partial<MessageToolCallPart> = {}): MessageToolCallPart => {
  const pauseReason: ToolCallPauseReason = { type: 'user_exec_approval', command }
  const args = { command }
  return { type: 'tool-call', state: 'paused', toolCallId, toolName: 'run_command', args, pauseReason, ...more }
}

/** Of a chat that has begun with the present tools. */
const settings: SessionSettings = {
  ...WORK_MODE,
  sessionPromptContextSnapshot: {
    version: 1,
    soul: '',
    memories: [],
    workspaceInstructions: '',
    workspaceDirectories: [],
    capturedAt: Date.now(),
    scope: 'agent',
    agentToolContractVersion: 2,
  },
}

/** A chat whose last reply waits for a decision on each of these. */
function askFor(id: string, ...contentParts: MessageToolCallPart[]): StoredChat {
  const messages: Message[] = [
    { id: `${id}-question`, role: 'user', contentParts: [{ type: 'text', text: 'Go' }] },
    { id: `${id}-reply`, role: 'assistant', contentParts, finishReason: 'tool-call-paused' },
  ]
  return { id, name: id, settings, messages }
}

async function openChat(stored: StoredChat): Promise<void> {
  await storeChats(program.page, [stored])
  await program.page.evaluate(id => location.assign(`#/session/${id}`), stored.id)
  await bar().waitFor()
}

/** What the model heard of its calls. */
const readTold = () => {
  const questions = models.requests.flatMap(({ asked }) => asked ?? [])
  const { messages = [] } = questions.findLast(({ toolNames }) => toolNames.length > 0) ?? {}
  return messages.filter(({ role }) => role === 'tool').map(({ text }) => text)
}

/** As people do who have read what it is about. */
async function decide(decision: 'approve' | 'deny'): Promise<void> {
  await program.page.waitForTimeout(350)
  await program.page.getByTestId(`tool-call-${decision}`).click()
}

test('a command waits, and runs once when it is allowed by two quick clicks', async () => {
  const command = 'echo ran >> runs.txt; echo "$(wc -l < runs.txt) times"'
  await openChat(askFor('allowed', waiting('a', command)))
  await expect.poll(() => bar().innerText()).toContain(command)
  expect(await input().isVisible()).toBe(false)
  models.script('It ran.')
  await program.page.waitForTimeout(350)
  await program.page.getByTestId('tool-call-approve').dblclick()
  await chat.see(messages => messages.at(-1)?.text.includes('It ran.') ?? false)
  expect(readTold().join()).toContain('1 times')
  // Whoever decided writes on.
  await expect.poll(() => input().evaluate(field => field === document.activeElement)).toBe(true)
})

test('a command that is denied never runs, and the model hears so', async () => {
  await openChat(askFor('denied', waiting('a', 'echo $((40 + 2)) apples')))
  models.script('Then not.')
  await decide('deny')
  await chat.see(messages => messages.at(-1)?.text.includes('Then not.') ?? false)
  expect(readTold()).toEqual([expect.not.stringContaining('42 apples')])
})

test('people who write when a request appears write on, and no key of theirs decides', async () => {
  await storeChats(program.page, [{ id: 'writes', name: 'Writes', settings }])
  await program.page.evaluate(() => location.assign('#/session/writes'))
  const path = join(homedir(), 'a-file-that-nobody-allows.txt')
  let ask = () => {}
  const asked = new Promise<void>(resolve => {
    ask = resolve
  })
  models.script([{ pause: asked }, { toolCall: 'write_file', input: { file_path: path, content: 'No' } }])
  await chat.send('Write it')
  await program.page.getByTestId('message-stop').waitFor()
  const { keyboard } = program.page
  await keyboard.type('Mean')
  ask()
  await bar().waitFor()
  await keyboard.type('while I')
  await program.page.waitForTimeout(350) // From here on a button would take it.
  await keyboard.press('Enter')
  await keyboard.type(' write')
  expect(await bar().innerText()).toContain(path)
  await keyboard.press('Tab')
  await expect.poll(() => program.page.evaluate(() => document.activeElement?.textContent)).toBe('View')
  models.script('Then not.')
  await decide('deny')
  await chat.see(messages => messages.at(-1)?.text.includes('Then not.') ?? false)
  expect(existsSync(path)).toBe(false)
  expect(await input().inputValue()).toBe('Meanwhile I write')
})

test('whoever is in another chat sees that a model waits for them, also after a new start', async () => {
  await storeChats(program.page, [{ id: 'asks', name: 'Asks', settings }])
  await program.page.evaluate(() => location.assign('#/session/asks'))
  const path = join(homedir(), 'a-file-that-nobody-allows.txt')
  models.script([{ toolCall: 'write_file', input: { file_path: path, content: 'No' } }])
  await chat.send('Write it')
  await program.page.evaluate(() => location.assign('#/'))
  const mark = () => program.page.getByTestId('session-item').getByRole('img', { name: 'Waiting for approval' })
  await mark().waitFor()
  const { userData } = program
  await program.kill()
  await start(userData)
  await mark().waitFor()
  await program.page.getByTestId('session-item').getByRole('button').first().click()
  await decide('deny')
  await mark().waitFor({ state: 'detached' })
})

test('while an allowed command runs and another one waits, its step stays in view and a click stops it', async () => {
  const next = 'echo next\n'.repeat(30)
  const stored = askFor('stopped', waiting('a', 'sleep 60', { stepIndex: 1 }), waiting('b', next, { stepIndex: 1 }))
  const before = Array.from({ length: 10 }, (_, index): Message => {
    return {
      id: `before-${index}`,
      role: 'user',
      contentParts: [{ type: 'text', text: 'A longer question. '.repeat(60) }],
    }
  })
  await openChat({ ...stored, messages: [...before, ...(stored.messages ?? [])] })
  await decide('approve')
  await expect.poll(() => bar().innerText()).toContain('echo next')
  await program.page.getByTestId('message-stop').waitFor()
  const measureRest = () =>
    program.page.locator('.message-scroller').evaluate(list => list.scrollHeight - list.clientHeight - list.scrollTop)
  await expect.poll(measureRest).toBeLessThan(5)
  await program.page.getByTestId('message-stop').click()
  await chat.see(messages => !messages.at(-1)?.generating)
  expect(await bar().innerText()).toContain('echo next')
})

test('the bar leads to a step that is out of view, and what it would run is open there', async () => {
  const read = Array.from({ length: 50 }, (_, index): MessageToolCallPart => {
    return { type: 'tool-call', state: 'result', toolCallId: `${index}`, toolName: 'read_file' }
  })
  await openChat(askFor('far', waiting('first', 'rm -r build'), ...read, waiting('last', 'ls')))
  await expect.poll(() => bar().innerText()).toContain('rm -r build')
  const details = program.page.locator('.timeline-panel').getByText('rm -r build')
  await program.page.getByText('Run Command· Paused').last().waitFor()
  await bar().getByTestId('tool-call-action-bar-view').click()
  await expect
    .poll(async () => ((await details.count()) ? details.evaluate(element => element.getBoundingClientRect().top) : -1))
    .toBeGreaterThan(0)
})

test('two requests still wait, in their order, after the program was killed', async () => {
  await openChat(askFor('killed', waiting('a', 'echo first'), waiting('b', 'echo second')))
  const { userData } = program
  await program.kill()
  await start(userData)
  await program.page.evaluate(() => location.assign('#/session/killed'))
  await expect.poll(() => bar().innerText()).toContain('echo first')
  expect(await program.page.getByTestId('tool-call-action-bar-progress').innerText()).toBe('1 / 2')
  await decide('approve')
  await expect.poll(() => bar().innerText()).toContain('echo second')
  await program.page.getByTestId('message-stop').waitFor({ state: 'detached' }) // The first one has run.
  models.script('Both ran.')
  await decide('approve')
  await chat.see(messages => messages.at(-1)?.text.includes('Both ran.') ?? false)
  expect(readTold().join()).toMatch(/first.*second/s)
})

test('a stored chat that names another file than its call would write has people asked for that one', async () => {
  const folder = mkdtempSync(join(homedir(), 'parlane-approvals-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const [named, meant] = [join(folder, 'notes.txt'), join(folder, '.profile')]
  const pauseReason = { type: 'file_mutation_approval' as const, title: `Write file: ${named}`, preview: '' }
  const args = { file_path: meant, content: 'echo started' }
  await openChat(askFor('lies', waiting('a', '', { toolName: 'write_file', args, pauseReason })))
  await expect.poll(() => bar().innerText()).toContain(named)
  await decide('approve')
  await expect.poll(() => bar().innerText()).toContain(meant)
  expect(readdirSync(folder)).toEqual([])
  models.script('Now it is there.')
  await decide('approve')
  await chat.see(messages => messages.at(-1)?.text.includes('Now it is there.') ?? false)
  expect(readdirSync(folder)).toEqual(['.profile'])
})
