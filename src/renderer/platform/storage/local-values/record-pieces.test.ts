import { expect, test } from 'vitest'
import { ArrivingRecord, keepPiece, type PieceText, putTogether, takeApart } from './record-pieces'

/** Stands in for the worker: keeps the text of every piece that it was sent. */
function createKeeper() {
  const numbers = new WeakMap()
  const texts = new Map<number, PieceText>()
  return (value: unknown) => {
    const steps = takeApart(value, numbers)
    const sent: PieceText[] = []
    let step = steps.next()
    for (; !step.done; step = steps.next()) {
      keepPiece(texts, step.value)
      sent.push(step.value[1])
    }
    return { text: putTogether(step.value, piece => texts.get(piece)!), sent }
  }
}

const message = (id: string, ...texts: string[]) => ({
  id,
  contentParts: texts.map(text => ({ type: 'text', text })),
  usage: undefined,
})

test.each<[string, unknown]>([
  ['a plain value', { a: [1, 'two', null], b: undefined }],
  [
    'a chat with threads and branches',
    {
      id: 's',
      messages: [message('1', 'Hi "there"'), message('2'), message('3', 'a', '\u2028 b')],
      threads: [{ id: 't', messages: [message('4', 'c')], name: 'old' }],
      messageForksHash: { 1: { position: 0, lists: [{ id: 'f', messages: [] }, { messages: [message('5', 'd')] }] } },
      name: 'after the lists',
    },
  ],
  ['a message in several parts', { messages: [message('long', '"\u{1f600}'.repeat(100_000))] }],
  ['lists that hold no records', { messages: ['a', null, 3], contentParts: 'none' }],
  ['a tool call whose arguments hold messages', { messages: [{ contentParts: [{ args: { messages: [{ a: 1 }] } }] }] }],
  ['a list at the top', [message('1', 'a')]],
])('%s is put together as its own JSON text, and arrives as it was', (_, value) => {
  expect(createKeeper()(value).text).toBe(JSON.stringify(value))

  const arriving = new ArrivingRecord()
  const steps = takeApart(value, new WeakMap())
  let step = steps.next()
  for (; !step.done; step = steps.next()) arriving.add(step.value)
  const arrived = arriving.finish(step.value)
  expect(JSON.stringify(arrived)).toBe(JSON.stringify(value))
  expect(takeApart(arrived, arriving.numbers).next()).toEqual({ done: true, value: step.value })
})

test('after the first time only what is new is sent', () => {
  const write = createKeeper()
  const short = message('1', 'a')
  const long = message('2', ...'a reply with many parts'.split(''))
  const chat = { messages: [short, long] }
  write(chat)

  const answered = { ...long, contentParts: [...long.contentParts, { type: 'text', text: 'the end' }] }
  const { text, sent } = write({ ...chat, messages: [short, answered] })
  expect(text).toBe(JSON.stringify({ messages: [short, answered] }))
  expect(sent).toEqual([JSON.stringify({ type: 'text', text: 'the end' }), expect.any(Object)])
})

test('the end of a long piece is nothing without its beginning', () => {
  const steps = takeApart({ messages: [message('long', 'x'.repeat(250_000))] }, new WeakMap())
  const parts = [steps.next(), steps.next(), steps.next()].map(step => (step.done ? undefined! : step.value))
  const kept = new Map<number, PieceText>()
  for (const part of parts.slice(1)) keepPiece(kept, part)
  expect(kept.size).toBe(0)
  for (const part of parts) keepPiece(kept, part)
  expect([...kept.values()]).toEqual([JSON.stringify(message('long', 'x'.repeat(250_000)))])
})
