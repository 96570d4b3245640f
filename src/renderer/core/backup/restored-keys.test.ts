import { expect, test } from 'vitest'
import type { Message } from '../../../shared/session/message'
import type { Session } from '../../../shared/session/session'
import { restoreSessionResourceKeys, withoutSearchedFiles } from './restored-keys'

const findKey = (key: string) => (key.endsWith('gone') ? undefined : `${key}/new`)

const call = { type: 'tool-call', state: 'result', toolCallId: '1', toolName: 'look' } as const

test.each<[string, object, object]>([
  [
    'files keep what is there, and no place on the disk',
    {
      files: [{ id: 'a', name: 'a', fileType: '', storageKey: 'file:a', rawStorageKey: 'file:gone', localPath: '/a' }],
    },
    { files: [{ id: 'a', name: 'a', fileType: '', storageKey: 'file:a/new' }] },
  ],
  [
    'a long file waits for its index',
    { files: [{ ragMode: 'session-retrieval', storageKey: 'file:a', sessionAttachmentId: 7 }] },
    { files: [{ ragMode: 'session-retrieval', storageKey: 'file:a/new' }] },
  ],
  [
    'pictures of the web stay, and so does the address of one that is gone',
    {
      contentParts: [
        { type: 'image', storageKey: '', url: 'https://a.example/1.png' },
        { type: 'image', storageKey: 'https://a.example/2.png' },
        { type: 'image', storageKey: 'picture:gone', url: 'https://a.example/3.png' },
        { type: 'image', storageKey: 'picture:gone' },
        { type: 'image', storageKey: 'picture:1' },
      ],
    },
    {
      contentParts: [
        { type: 'image', storageKey: '', url: 'https://a.example/1.png' },
        { type: 'image', storageKey: 'https://a.example/2.png' },
        { type: 'image', storageKey: '', url: 'https://a.example/3.png' },
        { type: 'image', storageKey: 'picture:1/new' },
      ],
    },
  ],
  [
    'results of tools',
    {
      contentParts: [
        {
          ...call,
          resultStorageKey: 'tool-result:1',
          resultImageStorageKey: 'picture:gone',
          resultImageMediaType: 'a',
        },
        { ...call, result: { image_storage_key: 'picture:2', file_path: 'a.png' } },
      ],
    },
    {
      contentParts: [
        { ...call, resultStorageKey: 'tool-result:1/new' },
        { ...call, result: { image_storage_key: 'picture:2/new', file_path: 'a.png' } },
      ],
    },
  ],
  [
    'no call waits for one click, as somebody else may have written it,',
    { contentParts: [{ ...call, state: 'paused', pauseReason: { type: 'tool_call_limit', maxToolCalls: 25 } }] },
    { contentParts: [{ ...call, state: 'error', result: { error: 'Tool execution stopped by user.' } }] },
  ],
  [
    'old pictures',
    {
      pictures: [{ storageKey: 'picture:1' }, { storageKey: 'picture:gone' }, { storageKey: 'picture:gone', url: 'b' }],
    },
    {
      contentParts: [
        { type: 'text', text: '' },
        { type: 'image', storageKey: 'picture:1/new' },
        { type: 'image', storageKey: '', url: 'b' },
      ],
    },
  ],
])('%s, wherever in the chat the message is', (_, before, after) => {
  const message = (more: object) => ({ id: '1', role: 'user', contentParts: [], ...more }) as Message
  const chat = (more: object, avatar: object): Session => ({
    id: 'a',
    name: 'A',
    settings: {},
    messages: [message(more)],
    threads: [{ id: 't', name: 'T', createdAt: 1, messages: [message(more)] }],
    messageForksHash: { 1: { position: 0, createdAt: 1, lists: [{ id: 'l', messages: [message(more)] }] } },
    ...avatar,
  })
  const background = { type: 'storage-key', storageKey: 'picture:gone' } as const
  const restored = restoreSessionResourceKeys(
    chat(before, { assistantAvatarKey: 'picture:me', backgroundImage: background }),
    findKey,
  )
  expect(restored).toEqual(chat(after, { assistantAvatarKey: 'picture:me/new' }))
})

test('where nobody searches long files, their whole text goes to the model, in branches, too', () => {
  const file = { id: 'a', name: 'a', fileType: '', storageKey: 'file:a', ragMode: 'session-retrieval' as const }
  const messages: Message[] = [
    { id: '1', role: 'user', contentParts: [], files: [file, { ...file, ragMode: 'inline' }] },
  ]
  const fork = { position: 0, createdAt: 1, lists: [{ id: 'l', messages }] }
  const chat = withoutSearchedFiles({ id: 'a', name: 'A', messages, messageForksHash: { 1: fork } })
  const lists = [chat.messages, chat.messageForksHash?.[1]?.lists[0]?.messages]
  expect(lists.map(list => list?.[0]?.files?.map(({ ragMode }) => ragMode))).toEqual(
    Array(2).fill(['inline', 'inline']),
  )
})
