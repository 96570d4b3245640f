import { expect, test } from 'vitest'
import { type FreshPiece, PieceNumbers, type PieceText, putTogether } from './record-pieces'

/** Stands in for the worker: keeps the text of every piece that it was sent. */
function createKeeper() {
  const numbers = new PieceNumbers()
  const texts = new Map<number, PieceText>()
  return (value: unknown) => {
    const fresh: FreshPiece[] = []
    const record = numbers.takeApart(value, fresh)
    for (const { number, piece } of fresh) texts.set(number, numbers.takeApart(piece, fresh))
    return { text: putTogether(record, piece => texts.get(piece)!), sent: fresh.length }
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
  ['lists that hold no records', { messages: ['a', null, 3], contentParts: 'none' }],
  ['a tool call whose arguments hold messages', { messages: [{ contentParts: [{ args: { messages: [{ a: 1 }] } }] }] }],
  ['a list at the top', [message('1', 'a')]],
])('%s is put together as its own JSON text', (_, value) => {
  expect(createKeeper()(value).text).toBe(JSON.stringify(value))
})

test('after the first time only what is new is sent', () => {
  const write = createKeeper()
  const [first, last] = [message('1', 'a'), message('2', 'b', 'c')]
  const chat = { messages: [first, last] }
  expect(write(chat).sent).toBe(5)

  const answered = {
    ...chat,
    messages: [first, { ...last, contentParts: [...last.contentParts, { type: 'text', text: 'd' }] }],
  }
  const { text, sent } = write(answered)
  expect(text).toBe(JSON.stringify(answered))
  expect(sent).toBe(2)
})
