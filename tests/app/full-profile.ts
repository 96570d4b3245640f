// A profile with one of everything that a backup holds.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright'
import type { Message, MessageFile } from '../../src/shared/session/message'
import { makeDocx } from '../services/make-archives'
import { settingsWithSecrets } from '../services/settings-with-secrets'
import { storeChats, storeImages, storeValues } from './stored-chats'

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
/**
 * Used for several keys below, so equal contents under different keys are part of the profile.
 */
const picture = `data:image/png;base64,${PIXEL}`

/** Before the program starts for the first time. */
export function writeFullSettings(userData: string): void {
  // The folder has to exist already, as writeFileSync creates only the file.
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ configVersion: 15, settings: settingsWithSecrets }))
}

/**
 * The fields are spread last, so they can add files to a message or replace any of the defaults.
 */
const say = (id: string, text: string, fields: Partial<Message> = {}): Message => ({
  id,
  role: 'user',
  contentParts: [{ type: 'text', text }],
  ...fields,
})
/**
 * The message holds only the key. The picture itself is stored under that key by fillProfile.
 */
const show = (id: string, storageKey: string): Message => ({
  id,
  role: 'assistant',
  contentParts: [{ type: 'image', storageKey }],
})

/** A model has ordered a picture here, and the chat names only its record in the history of images. */
const order: Message = {
  id: 'a4',
  role: 'assistant',
  contentParts: [
    {
      type: 'tool-call',
      state: 'result',
      toolCallId: 'd',
      toolName: 'parlane_cli',
      args: { argv: ['image', 'generate', '--prompt', 'A kite'] },
      result: {
        ok: true,
        command: 'image generate',
        accepted: true,
        background: true,
        status: 'pending',
        recordId: 'kite',
        startedAt: 1,
        wait: { mode: 'callback', managedBy: 'parlane', modelShouldPoll: false },
      },
    },
  ],
}

/** Gives the stored files, by their keys. */
export async function fillProfile(page: Page): Promise<Record<string, string>> {
  // The document is kept as base64, because blobs are stored as text and this one becomes a data
  // URL.
  const letter = Buffer.from(await makeDocx(['The magpie kept the silver spoon.'])).toString('base64')
  const type = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'
  // Each key is named by exactly one place below: a shown message, a thread, a branch, an image
  // record, a copilot's avatar, the two keys of the attached file, or a tool's result. A key that
  // nothing names would not test whether that place is followed. The WebP and GIF entries carry
  // the same bytes as the PNG, and only their declared type differs.
  const blobs = {
    'picture:shown:1': picture,
    'picture:thread:1': picture,
    'picture:branch:1': `data:image/webp;base64,${PIXEL}`,
    'picture:ordered:1': picture,
    'picture:copilot:1': `data:image/gif;base64,${PIXEL}`,
    'file:/home/me/letter.docx-1-1': 'The magpie kept the silver spoon.\nÜber alles.\n',
    'raw:letter': `data:${type};base64,${letter}`,
    'tool-result:1': '{"long":true}',
  }
  // One attachment leads to two blobs: storageKey to its text and rawStorageKey to the document
  // itself. The stored text has a second line that the document lacks, so it can be told from text
  // read anew out of the document.
  const file: MessageFile = {
    id: 'file:/home/me/letter.docx-1-1',
    name: 'letter.docx',
    fileType: type,
    storageKey: 'file:/home/me/letter.docx-1-1',
    rawStorageKey: 'raw:letter',
    localPath: '/home/me/letter.docx',
  }
  // The function runs inside the page and sees nothing of this module, so the blobs are handed
  // over as its argument.
  await page.evaluate(async stored => {
    for (const [key, text] of Object.entries(stored)) {
      // Each write is awaited before the next, so a failing one rejects fillProfile instead of
      // going unnoticed.
      await (globalThis as any).parlaneBridge.invoke('setStoreBlob', key, text)
    }
  }, blobs)
  // The id "cook" ties three values together: the copilot, its memories and the list of their
  // owners. It has to stay the same in all of them.
  await storeValues(page, {
    myCopilots: [
      {
        id: 'cook',
        name: 'Cook',
        prompt: 'You cook.',
        avatar: { type: 'storage-key', storageKey: 'picture:copilot:1' },
      },
    ],
    'agent-soul': { content: 'Be kind.', updatedAt: 1 },
    'agent-memories': [{ id: 'm', content: 'Likes tea', createdAt: 1 }],
    'copilot-memories': { cook: [{ id: 'n', content: 'Likes salt', createdAt: 1 }] },
    'copilot-memory-owners': [{ id: 'cook', name: 'Cook' }],
  })
  // The id "kite" is the recordId in the tool call above. From that chat the way to the picture is
  // recordId "kite", then this record, then "picture:ordered:1".
  await storeImages(page, [
    {
      id: 'kite',
      prompt: 'A kite',
      status: 'done',
      createdAt: 1,
      model: { provider: 'openai', modelId: 'painter' },
      referenceImages: [],
      generatedImages: ['picture:ordered:1'],
    },
  ])
  // The chats differ in where they keep things. "letters" has a file, an older thread and a fork
  // at message q, whose list "shown" is empty while "other" holds the branch's picture. "tools"
  // keeps a long result apart from its message, "kites" reaches its picture only through the image
  // record, and "hidden" is archived.
  await storeChats(page, [
    {
      id: 'letters',
      name: 'Letters',
      messages: [say('q', 'Read this', { files: [file] }), show('a', 'picture:shown:1'), say('w', 'What was it?')],
      threads: [
        { id: 't', name: 'Earlier', createdAt: 1, messages: [say('e', 'Hello'), show('f', 'picture:thread:1')] },
      ],
      messageForksHash: {
        q: {
          position: 0,
          createdAt: 1,
          lists: [
            { id: 'shown', messages: [] },
            { id: 'other', messages: [show('b', 'picture:branch:1')] },
          ],
        },
      },
    },
    {
      id: 'tools',
      name: 'Tools',
      messages: [
        say('q2', 'Look it up'),
        {
          id: 'a2',
          role: 'assistant',
          contentParts: [
            {
              type: 'tool-call',
              state: 'result',
              toolCallId: 'c',
              toolName: 'web_search',
              result: 'long…',
              resultStorageKey: 'tool-result:1',
            },
          ],
        },
      ],
    },
    { id: 'kites', name: 'Kites', messages: [say('q4', 'Paint me a kite'), order] },
    { id: 'hidden', name: 'Put away', hidden: true, archivedAt: 5, messages: [say('q3', 'Old')] },
  ])
  // These are the very texts that were stored, so a caller can compare them with what a backup
  // brings back.
  return blobs
}
