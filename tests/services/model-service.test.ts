/*
 * Checks that a scripted reply is kept for a chat question and not used up by a request the
 * program makes for itself.
 */
import { expect, test } from 'vitest'
import { startModelService } from './model-service'

test('a scripted answer waits for the question of a chat, whatever the program asks meanwhile', async () => {
  const service = await startModelService()
  const ask = async (content: string) => {
    const body = JSON.stringify({ model: 'm', messages: [{ role: 'user', content }] })
    const answer = await fetch(`${service.origin}/v1/chat/completions`, { method: 'POST', body })
    return (await answer.json()).choices[0].message.content
  }
  service.script('Because.')
  // The default condition of `script` skips what `answerProgram` recognises, so "Because." is
  // still queued afterwards.
  expect(await ask('Summarize this conversation as a briefing')).toContain('The user asked')
  expect(await ask('Why?')).toBe('Because.')
  await service.close()
})
