// An agent works on files, in the real window: in its chat's room unasked, elsewhere only with the user.
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { TestId } from '../../src/renderer/ui/test-ids'
import type { Message } from '../../src/shared/session/message'
import { type ModelService, startModelService } from '../services/model-service'
import type { Step } from '../services/replies'
import { ChatPage } from './chat-page'
import { type Program, startProgram } from './program'
import { storeChats, WORK_MODE } from './stored-chats'

const home = mkdtempSync(join(process.env.HOME ?? tmpdir(), 'parlane-agent-'))
const withLongFile: Message = {
  id: 'long',
  role: 'user',
  contentParts: [{ type: 'text', text: 'Read' }],
  files: [{ id: 'f', name: 'log.txt', fileType: 'text/plain', storageKey: 'f', lineCount: 9, byteLength: 90_000 }],
}
let models: ModelService
let program: Program
let chat: ChatPage

beforeAll(async () => {
  models = await startModelService()
  // The system's dialog for saving a file, in which people choose this one.
  writeFileSync(join(home, 'zenity'), `#!/bin/sh\necho "${home}/saved.csv"\n`, { mode: 0o755 })
  const env = { PARLANE_ORVENNA_ORIGIN: models.origin, PATH: `${home}:${process.env.PATH}` }
  program = await startProgram({ env })
  chat = new ChatPage(program.page)
  await storeChats(program.page, [
    { id: 'mine', name: 'Mine', settings: WORK_MODE },
    { id: 'other', name: 'Other', settings: WORK_MODE },
    { id: 'doubled', name: 'Doubled', settings: WORK_MODE },
    { id: 'reader', name: 'Reader', settings: WORK_MODE, messages: [withLongFile] },
  ])
})
afterAll(async () => {
  await program?.stop()
  await models?.close()
  rmSync(home, { recursive: true, force: true })
})

type Call = [name: string, input: object]

/** One call after the other; gives what the model reads of each. */
async function work(session: string, ...calls: Call[]): Promise<string[]> {
  await program.page.evaluate(id => location.assign(`#/session/${id}`), session)
  const question = `Go ${crypto.randomUUID()}`
  for (const [toolCall, input] of calls) models.script([{ toolCall, input } satisfies Step])
  models.script(`Done ${question}`)
  await chat.send(question)
  await chat.see(messages => messages.at(-1)?.text.includes(`Done ${question}`) ?? false)
  const last = models.requests
    .flatMap(({ asked }) => asked ?? [])
    .findLast(({ messages }) => {
      return (
        messages.some(({ role, text }) => role === 'user' && text.includes(question)) &&
        messages.at(-1)?.role === 'tool'
      )
    })
  return (
    last?.messages
      .filter(({ role }) => role === 'tool')
      .slice(-calls.length)
      .map(({ text }) => text) ?? []
  )
}

test('a file is written, read, changed and found in the room, worked on and handed over, and no other chat gets it', async context => {
  const { available } = await program.page.evaluate(() => parlaneBridge!.invoke('sandbox:check-availability'))
  context.skip(!available, 'this machine can make no closed room')
  const [written, read, edited, found, , , , offered = ''] = await work(
    'mine',
    ['write_file', { file_path: 'tides.csv', content: 'high,6\nlow,12' }],
    ['read_file', { file_path: 'tides.csv', offset: 2 }],
    ['edit_file', { file_path: 'tides.csv', edits: [{ old_text: '12', new_text: '13' }] }],
    ['search_files', { path: '.', query: 'low' }],
    ['write_file', { file_path: '/tmp/parlane-agent-test/a', content: 'high \u2028' }],
    ['edit_file', { file_path: '/tmp/parlane-agent-test/a', old_text: 'high', new_text: 'low' }],
    ['run_command', { command: 'sort -r tides.csv > sorted.csv' }],
    ['create_download', { file_path: 'sorted.csv', display_name: 'Tides' }],
  )
  expect(written).toMatch(/^Status: success\nAction: write_file\nPath: \/.+\/mine\/tides\.csv$/)
  expect(read).toBe('low,12')
  expect(edited).toMatch(/^Status: success\nAction: edit_file\nPath: \/.+\/mine\/tides\.csv\nEdits applied: 1$/)
  expect(found).toBe('tides.csv:2:low,13')
  expect(readFileSync('/tmp/parlane-agent-test/a', 'utf8')).toBe('low \u2028')
  rmSync('/tmp/parlane-agent-test', { recursive: true })
  const path = /^Status: download ready\nName: Tides\nPath: (.*)$/.exec(offered)?.[1] ?? ''
  expect(readFileSync(path, 'utf8')).toBe('low,13\nhigh,6\n')
  expect(await work('mine', ['read_file', { file_path: path }])).toEqual(['low,13\nhigh,6\n'])

  // Nothing of it is open to another chat, by whatever way.
  const room = path.replace(/artifacts.*/, '')
  const link = (target: string, name: string) => `ln -s '${target}' ${name}`
  await work('other', ['run_command', { command: `${link(path, 'file')}; ${link(program.userData, 'data')}` }])
  const attempts = await work(
    'other',
    ['read_file', { file_path: 'file' }],
    ['create_download', { file_path: 'file', display_name: 'Stolen' }],
    ['read_file', { file_path: 'data/config.json' }],
    ['search_files', { path: 'data', query: 'uuid' }],
    ['edit_file', { file_path: 'data/config.json', old_text: '"configVersion"', new_text: '"x"' }],
    ['read_file', { file_path: path }],
    ['read_file', { file_path: '../mine/tides.csv' }],
    ['search_files', { path: room, query: 'high' }],
    ['search_files', { path: program.userData, query: 'high' }],
    ['list_files', { path: '../mine' }],
    ['create_download', { file_path: path, display_name: 'Stolen' }],
    ['read_file', { file_path: join(program.userData, 'config.json') }],
    ['write_file', { file_path: join(program.userData, 'config.json'), content: '{}' }],
  )
  expect(attempts.filter(text => !/^Error: |^No matches found/.test(text))).toEqual([])
})

test('files that were handed over stand below the answer, to look at and to save', async context => {
  const { available } = await program.page.evaluate(() => parlaneBridge!.invoke('sandbox:check-availability'))
  context.skip(!available, 'this machine can make no closed room')
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><rect width="40" height="20"/></svg>'
  await work(
    'mine',
    ['write_file', { file_path: 'low.csv', content: 'low,12' }],
    ['write_file', { file_path: 'sea.svg', content: drawing }],
    ['create_download', { file_path: 'low.csv', display_name: 'Low' }],
    ['create_download', { file_path: 'sea.svg', display_name: 'Sea' }],
  )
  const files = program.page.getByRole('group', { name: 'Artifacts' }).last()
  await expect
    .poll(() => files.getByRole('img', { name: /sea.*svg/ }).evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBe(40)
  await files.getByRole('button', { name: 'Preview' }).click()
  await program.page.getByRole('dialog').getByText('low,12').waitFor()
  await program.page.keyboard.press('Escape')
  await files.getByRole('button', { name: 'Save' }).first().click()
  await expect
    .poll(() => existsSync(join(home, 'saved.csv')) && readFileSync(join(home, 'saved.csv'), 'utf8'))
    .toBe('low,12')
})

test('people are asked before files go with their chat, and those of its duplicate stay', async context => {
  const { page } = program
  const { available } = await page.evaluate(() => parlaneBridge!.invoke('sandbox:check-availability'))
  context.skip(!available, 'this machine can make no closed room')
  await work(
    'doubled',
    ['write_file', { file_path: 'kept.txt', content: 'Still here' }],
    ['create_download', { file_path: 'kept.txt', display_name: 'Kept' }],
    ['write_file', { file_path: 'drafts/one.txt', content: 'Never handed over' }],
  )
  const choose = async (...items: string[]) => {
    await page.getByTestId(TestId.session.headerMenuTrigger).click()
    for (const item of items) await page.getByTestId(item).click()
  }
  const original = await chat.getAddress()
  await choose(TestId.session.duplicate)
  await expect.poll(() => chat.getAddress()).not.toBe(original)
  const copy = await chat.getAddress()
  await chat.open(original)
  await choose(TestId.session.delete, TestId.session.deleteConfirm)
  const question = page.getByRole('dialog', { name: 'Delete this chat?' })
  await question.getByRole('button', { name: 'Delete' }).click()
  await expect.poll(() => chat.getAddress()).toBe('#/')
  await chat.open(copy)
  await page.getByRole('group', { name: 'Artifacts' }).getByRole('button', { name: 'Preview' }).click()
  await page.getByRole('dialog').getByText('Still here').waitFor()
  await page.keyboard.press('Escape')
  const draft = await work(copy.replace('#/session/', ''), ['read_file', { file_path: 'drafts/one.txt' }])
  expect(draft).toEqual(['Never handed over'])
})

test('the gauge counts no text of a file that only lies in the room', async context => {
  const { available } = await program.page.evaluate(() => parlaneBridge!.invoke('sandbox:check-availability'))
  context.skip(!available, 'this machine can make no closed room')
  await program.page.evaluate(() => location.assign('#/session/reader'))
  await program.page.getByRole('button', { name: 'Estimated Token Usage: 56' }).waitFor()
})

test('a file of the user is read, and stays as it is until they have decided', async () => {
  const [notes, letter] = [join(home, 'notes.txt'), join(home, 'letter.txt')]
  writeFileSync(notes, 'Buy tea')
  expect(await work('mine', ['read_file', { file_path: notes }])).toEqual(['Buy tea'])

  models.script([{ toolCall: 'write_file', input: { file_path: letter, content: 'Dear Ann' } }])
  await chat.send('Write a letter')
  await program.page.getByRole('button', { name: 'Write File · Paused' }).waitFor()
  expect(existsSync(letter)).toBe(false)
})
