/*
 * Puts one running reply through the four ways it can end and compares what becomes of its parts.
 * The end time is passed in as 1000, so durations can be foretold: the reasoning began at 100 and
 * gets 900.
 */
import { expect, test } from 'vitest'
import type { Message, MessageContentPart, MessageToolCallPart } from '../../../shared/session/message'
import { closeLeftReply, failReply, finishAbortedGeneration, finishReply } from './ended-replies'

const call = (toolName: string, state: MessageToolCallPart['state'] = 'call'): MessageContentPart => {
  return { type: 'tool-call', state, toolCallId: toolName, toolName, startTime: 400 }
}
/**
 * The second call bears a name that every object inherits, yet on a cancel it has to fail like an
 * ordinary tool, while the command before it gets a result.
 */
const running: Message = {
  id: 'a1',
  role: 'assistant',
  generating: true,
  status: [{ type: 'sending_file' }],
  contentParts: [
    { type: 'reasoning', text: 'Hm', startTime: 100 },
    call('user_exec'),
    call('constructor'),
    call('write_file', 'paused'),
  ],
}

/** As the table at the top of the file has them: how long the reasoning took, and what became of each call. */
test.each<[string, (reply: Message) => Message, (string | number | undefined)[]]>([
  ['finished', reply => finishReply(reply, { finishReason: 'stop' }, 1000), [900, 'call', 'call', 'paused']],
  ['canceled', reply => finishAbortedGeneration(reply, reply.contentParts, 1000), [900, 'result', 'error', 'paused']],
  ['failed', reply => failReply(reply, { error: 'broken' }, 1000), [900, 'call', 'call', 'paused']],
  ['left behind', reply => closeLeftReply(reply, 1000), [undefined, 'error', 'error', 'paused']],
])('a reply that is %s', (_, end, parts) => {
  // The cases share this one reply, so ending it must not change it in place.
  const ended = end(running)
  expect(ended).toMatchObject({ generating: false, status: [] })
  expect(
    ended.contentParts.map(part =>
      part.type === 'tool-call' ? part.state : part.type === 'reasoning' && part.duration,
    ),
  ).toEqual(parts)
})
