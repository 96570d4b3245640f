import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startModelService } from '../services/model-service'
import disturbReplies from '../soak/replies.soak'
import { PlainChatPage, type ShownChat } from './plain-chat'
import { startProgram } from './program'

const conversation = ({ messages }: ShownChat) =>
  messages.slice(1).map(({ text, note }) => `${text}${note && ` (${note})`}`)

test('a chat is sent, stopped, answered anew and edited, and is the same after a restart', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'parlane-test-'))
  const service = await startModelService()
  const env = { PARLANE_ORVENNA_ORIGIN: service.origin }
  let program = await startProgram({ userData, env })
  let chat = new PlainChatPage(program.page)
  const see = (...expected: string[]) =>
    expect.poll(async () => conversation(await chat.read()), { timeout: 10_000 }).toEqual(expected)

  service.script([{ text: ['Well, '] }, 'stall'])
  await chat.startChat()
  await chat.send('Why?')
  await see('Why?', 'Well,  (generating)')
  await chat.press('Stop')
  await see('Why?', 'Well,  (canceled)')

  service.script('Because.')
  await chat.press('Regenerate')
  await see('Why?', 'Because. (stop)')
  await chat.press('Next branch')
  await see('Why?', 'Well,  (canceled)')
  await chat.press('Next branch')
  await see('Why?', 'Because. (stop)')

  service.script('Now.')
  await chat.write('When?')
  await chat.press('Send edited')
  await see('When?', 'Now. (stop)')
  await chat.press('Next branch', 0)
  await see('Why?', 'Because. (stop)')

  await program.stop()
  program = await startProgram({ userData, env })
  chat = new PlainChatPage(program.page)
  await see('Why?', 'Because. (stop)')
  await chat.press('Next branch', 0)
  await see('When?', 'Now. (stop)')

  await program.stop()
  await service.close()
  rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
})

test('a disturbed reply leaves a chat that goes on', () => disturbReplies(10), 180_000)
