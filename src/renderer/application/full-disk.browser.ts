// Whatever people do while their disk gets full: what they were told is true, and they can try again. Through the
// program's own services, with a model that the test scripts.
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Attempt, repeatWhileEachWriteFails } from '../../../tests/each-write-fails'
import { answers, blobs, doors, file } from '../../../tests/page-writes'
import type { ChatStreamPart } from '../../shared/models/call/model-call'
import { createMessage } from '../../shared/session/message'
import { getMessageText } from '../core/session/message-text'
import { copyAndSwitchSession, deleteSession } from '../engine/actions/session-list'
import { chooseWebBrowsing } from '../engine/actions/web-browsing'
import { enqueueUserMessage } from '../engine/queue/deliver-messages'
import { readStoredQueues } from '../engine/queue/stored-queues'
import { submitNewUserMessage } from '../engine/sending/send-message'
import { CurrentSessionRepository } from '../engine/sessions/session-repository'
import { currentModelFactory } from '../models/dependencies/create-model'
import { type RendererApplication, setRendererApplication } from '../platform/application'
import { IndexedDBSessionMetaStorage } from '../platform/databases/session-meta-storage'
import { platform } from '../platform/desktop/platform'
import { storage } from '../platform/storage'
import { StoreStorage } from '../platform/storage/store-storage'
import { Draft, getDraft } from '../platform/ui-state/drafts'
import { recallLatestEntries } from '../platform/ui-state/kept-twice'
import { NEW_SESSION, uiStore } from '../platform/ui-state/ui-store'
import { beginChat } from '../ui/chat/home/new-chat'
import { addDraftFiles } from '../ui/chat/message/attachments/add-draft-files'
import { runAction } from '../ui/chat/message/message-actions/run-action'
import { createRendererApplication } from './renderer-application'
import { initializeRenderer, startUpSteps } from './start-up/steps'

/** What the next run of the program finds. */
const openChats = () => new CurrentSessionRepository(new StoreStorage(platform), new IndexedDBSessionMetaStorage())

answers['frame:file-path'] = () => '/home/me/file'
// Stands in for the parser: it stores the words under the key that the caller chose, which is
// where the test of attachments looks for them.
answers.parseFileLocally = json => {
  const { storeAs } = JSON.parse(json)
  blobs.set(storeAs, 'Words')
  return JSON.stringify({ isSupported: true, text: 'Words', isStored: true })
}
answers.copyFileToBlob = key => void blobs.set(key, 'data:')
answers['sandbox:check-availability'] = () => ({ available: false, reason: 'no main process' })
/**
 * The folders that copies of chats have been given. A copy adds its id and a removal takes it
 * away, so what a failed copy leaves behind can be seen.
 */
const folders = new Set<string>()
answers['sandbox:copy-artifacts'] = ({ copyId }) => {
  folders.add(copyId)
  return { success: true, hasWorkingFiles: true }
}
answers['sandbox:remove-artifacts'] = ({ sessionId }) => {
  folders.delete(sessionId)
  return { success: true }
}

let application: RendererApplication
/** Tells the attempts apart. */
let count = 0

beforeAll(async () => {
  application = createRendererApplication()
  setRendererApplication(application)
  await application.bootstrap()
  // Of the steps at the start, only the one with this exact name runs.
  await initializeRenderer(
    application,
    startUpSteps.filter(({ name }) => name === 'tell when nothing can be saved'),
  )
  // Whichever model a chat asks for, it gets the scripted one.
  vi.spyOn(currentModelFactory, 'createModel').mockResolvedValue({
    chatStream: speak,
    isSupportToolUse: () => true,
    isSupportVision: () => true,
    isSupportSystemMessage: () => true,
    normalizeCompletedResponse: (parts: unknown) => parts,
  } as never)
})

afterAll(() => application.dispose())

/** Begins each time with nothing that still waits for the disk. */
const whileEachWriteFails = (road: (attempt: Attempt) => Promise<void>) =>
  repeatWhileEachWriteFails(doors, async attempt => {
    await storage.flush()
    await road(attempt)
  })

/** The model waits for this before it answers. */
let mayAnswer = Promise.resolve()

/** The reply is stored when it calls its tool, and its long result lies beside it. */
async function* speak(): AsyncGenerator<ChatStreamPart> {
  // Read when a reply begins, so a test has to set its promise before it sends. A reply that
  // already waits isn't affected by a later one.
  await mayAnswer
  const call = { toolCallId: 'c1', toolName: 'look', input: {} }
  const parts = [
    { type: 'text-delta', text: 'Hello' },
    { type: 'tool-call', ...call },
    { type: 'tool-result', ...call, output: 'x'.repeat(40_000) },
    { type: 'text-delta', text: ' there' },
    { type: 'finish', finishReason: 'stop', totalUsage: {} },
  ]
  for (const part of parts) {
    yield part as unknown as ChatStreamPart
    // A timer between the parts lets other work run, such as writes, before the stream goes on.
    await new Promise(resolve => setTimeout(resolve))
  }
}

/**
 * Makes a new message on each call, so no two chats share one.
 */
const createNewChat = () => ({
  name: 'Plans',
  messages: [createMessage('user', 'First')],
  settings: { provider: 'orvenna', modelId: 'gpt-6-luna' },
})
const createChat = () => application.sessions.createSession(createNewChat())

/**
 * Gives one line for each message, such as "u: First", with "…" while it is being written and its
 * error at the end. Runs of white space become one space, so a line never breaks. A chat that
 * isn't there gives undefined.
 */
const describeChat = async (chats: Pick<CurrentSessionRepository, 'getSession'>, id: string) =>
  (await chats.getSession(id))?.messages.map(
    message =>
      `${message.role[0]}: ${getMessageText(message).replace(/\s+/g, ' ')}${message.generating ? '…' : ''}${message.error ?? ''}`,
  )

/** What people read when an attempt has failed. */
async function readNotices(act: () => unknown): Promise<string[]> {
  // Earlier notices are dropped first, so the result holds only those of this one act.
  uiStore.setState({ toasts: [] })
  await act()
  return uiStore.getState().toasts.map(({ content }) => content)
}

const FULL = /^(Storage is full|Parlane cannot save to your disk|Nothing can be saved to your disk)/

/** All places in which people find their words after the next start: boxes, and chats from there on. */
async function findWords(words: string): Promise<string[]> {
  await recallLatestEntries()
  // A box counts only if it holds exactly these words.
  const boxes = Object.entries(localStorage).filter(([name, text]) => /^(draft-|new-chat)/.test(name) && text === words)
  const ids = await openChats().getAllSessionIds()
  const chats = (await Promise.all(ids.map(id => describeChat(openChats(), id)))).map(lines => lines?.join() ?? '')
  // Joined by commas, a chat may read "u: First,u: Hello 1,a: Hello there", and the match starts
  // at "u: Hello 1" and runs to the end. The word boundary keeps "Hello 1" from being found in
  // "Hello 12".
  return [...boxes.map(() => 'a box'), ...chats.flatMap(chat => chat.match(new RegExp(`u: ${words}\\b.*`)) ?? [])]
}

test.each([
  ['into a chat', async () => (await createChat()).id],
  ['that begins a chat', async () => NEW_SESSION],
])('a message %s is in it with its answer, or still in its box', async (_, chooseChat) => {
  await whileEachWriteFails(async attempt => {
    // Chats of earlier attempts stay stored, so each attempt needs words that occur nowhere else.
    const words = `Hello ${++count}`
    const draft = getDraft(await chooseChat())
    draft.setText(words)
    draft.save()
    const send = async () => {
      // `submit` hands over the text together with a callback, which goes along as
      // `onUserMessageReady`. The box is thus settled by the sending code and not here.
      const { text, complete: onUserMessageReady } = draft.submit()
      const constructedMessage = createMessage('user', text)
      const payload = { constructedMessage, newUserMsg: constructedMessage, needGenerating: true, onUserMessageReady }
      const isNew = draft.chatId === NEW_SESSION
      await (isNew ? beginChat(createNewChat(), payload) : submitNewUserMessage(draft.chatId, payload))
    }
    const failure = await attempt(send)
    await storage.flush()
    // Text in the draft means that the message wasn't taken. The failure must then have reached
    // the caller, and the words may be in the box alone, not in a chat as well.
    if (draft.text) {
      expect(failure).toBeDefined()
      expect(await findWords(words)).toEqual(['a box'])
      // The second try runs outside `attempt`.
      await send()
    }
    await storage.flush()
    // Exactly one place: the box has been emptied and one chat has the message with its full
    // answer.
    expect(await findWords(words)).toEqual([`u: ${words},a: Hello there`])
  })
})

test('a message that waits for a reply still waits after the next start, or was never taken', async () => {
  await whileEachWriteFails(async attempt => {
    const words = `Then ${++count}`
    const { id } = await createChat()
    let answerNow = () => {}
    // Holds back the model, so the first reply is still running when the next message arrives and
    // that message has to queue.
    mayAnswer = new Promise(resolve => {
      answerNow = resolve
    })
    const sending = submitNewUserMessage(id, { newUserMsg: createMessage('user', 'Hello'), needGenerating: true })
    // Before the runtime knows of the reply, the chat wouldn't count as busy.
    await expect.poll(() => application.generationRuntime.get(id)?.phase).toBeDefined()
    let answer = ''
    await attempt(async () => {
      answer = enqueueUserMessage(id, createMessage('user', words))
      await storage.flush()
    })
    await storage.flush()
    const waiting = (await readStoredQueues()).queues[id]?.map(({ message }) => getMessageText(message)) ?? []
    // The answer and the storage have to agree: "queued" goes with the words being stored,
    // "persist-failed" with nothing stored.
    expect([answer, waiting]).toEqual(waiting.length ? ['queued', [words]] : ['persist-failed', []])
    // A message that was refused can be queued again at once, while the first reply still waits.
    if (waiting.length === 0) expect(enqueueUserMessage(id, createMessage('user', words))).toBe('queued')
    answerNow()
    await sending
    // Once the first reply has ended, the queued message is sent without further help, so this
    // waits until it has its answer.
    await expect.poll(() => findWords(words)).toEqual([`u: ${words},a: Hello there`])
  })
})

test('a deleted chat is gone, and one that could not be deleted is whole', async () => {
  await whileEachWriteFails(async attempt => {
    const { id } = await createChat()
    const remove = runAction(() => deleteSession(id))
    const notices = await readNotices(() => attempt(async () => remove()))
    if (notices.length > 0) {
      expect(notices).toEqual([expect.stringMatching(FULL)])
      // Read through a new repository, so what is checked is the stored chat and not a cached one.
      expect(await describeChat(openChats(), id)).toEqual(['u: First'])
      // Trying again deletes the chat and brings no notice.
      expect(await readNotices(remove)).toEqual([])
    }
    expect(await openChats().getSession(id)).toBeNull()
    // Polled because the entry in the list may go later than the record.
    await expect.poll(() => openChats().meta.getById(id)).toBeNull()
  })
})

test('a copy of a chat is there whole, or nothing of it', async () => {
  await whileEachWriteFails(async attempt => {
    const { id } = await createChat()
    const before = await openChats().getAllSessionIds()
    folders.clear()
    const copy = runAction(() => copyAndSwitchSession(id))
    const notices = await readNotices(() => attempt(async () => copy()))
    await storage.flush()
    const copies = (await openChats().getAllSessionIds()).filter(other => !before.includes(other))
    // Only two outcomes pass: one copy and no notice, or no copy and one notice. A copy together
    // with an error fails, and so does a silent loss.
    expect([notices, copies.length]).toEqual(copies.length ? [[], 1] : [[expect.stringMatching(FULL)], 0])
    // If the copy failed, the folder that was already copied for it has to be removed again.
    if (copies.length === 0) await expect.poll(() => [...folders]).toEqual([])
    // A copy needs its entry in the list as well as its record.
    for (const copyId of copies) expect(await openChats().meta.getById(copyId)).toMatchObject({ name: 'Plans' })
  })
})

test('what people choose for a chat is stored, or it is told and goes along with the next change', async () => {
  await whileEachWriteFails(async attempt => {
    const { id } = await createChat()
    await application.sessionQueryBridge.getSession(id)
    const choose = runAction(() => chooseWebBrowsing(id, true))
    const notices = await readNotices(() => attempt(async () => choose()))
    // Changes only the name, yet the choice that couldn't be stored has to be written along with
    // it.
    if (notices.length > 0) await application.sessions.updateSession(id, { name: 'Later' })
    expect((await openChats().getSession(id))?.settings).toMatchObject({ webBrowsing: true })
  })
})

test('a setting is saved, or it is told that it will be', async () => {
  let fontSize = 10
  await whileEachWriteFails(async attempt => {
    // A new size for each attempt, from 11 on, so a value saved earlier can't pass for this one.
    fontSize++
    const notices = await readNotices(() =>
      attempt(async () => {
        application.settings.updateSettings({ fontSize })
        await application.settings.flushPersistence()
      }),
    )
    if (JSON.stringify(file.get('settings'))?.includes(`"fontSize":${fontSize}`)) return
    expect(notices).toEqual([expect.stringMatching(/is saved by itself once there is room/)])
    // The setting isn't changed again: writing what still waits has to be enough to save it.
    await storage.flush()
    expect(JSON.stringify(file.get('settings'))).toContain(`"fontSize":${fontSize}`)
  })
})

test('what is attached is there after the next start, and so is what was written about it', async () => {
  const canvas = new OffscreenCanvas(1, 1)
  canvas.getContext('2d')
  const picture = await canvas.convertToBlob()
  await whileEachWriteFails(async attempt => {
    const draft = getDraft(crypto.randomUUID())
    // The number goes up once for each attempt, and the three files share it.
    const names = [`${++count}.md`, `${count}.pdf`]
    const files = [
      ...names.map((name, index) => new File(['Words'], name, { lastModified: 2 * count + index })),
      new File([picture], `${count}.png`, { type: 'image/png' }),
    ]
    const notices = await readNotices(() =>
      attempt(async () => {
        await addDraftFiles(draft, files)
        // `addDraftFiles` may return while files are still being prepared, so their status is read
        // only after this.
        await expect.poll(() => draft.isPreparing).toBe(false)
        draft.setText('Look')
        draft.save()
        await storage.flush()
      }),
    )
    for (const { status, prepared, file } of draft.files) {
      // A document is either completed with its words stored, or it carries the error about the
      // full storage; a completed one without its blob fails here.
      if (status === 'completed') expect(blobs.get(prepared!.storageKey)).toBe('Words')
      else expect(prepared?.error, file.name).toBe('file_storage_quota_exceeded')
    }
    // A picture that couldn't be stored is missing from the draft, so a notice has to tell of it.
    if (draft.pictures.length === 0) expect(notices).toContainEqual(expect.stringMatching(FULL))
    await storage.flush()
    await recallLatestEntries()
    // Built anew for the same chat, so it has only what was stored, as after a start.
    const kept = new Draft(draft.chatId)
    expect(kept.text).toBe('Look')
    expect(kept.pictures).toEqual(draft.pictures)
    // Documents that failed aren't expected back; the completed ones have to return in the same
    // order.
    const ready = draft.files.filter(({ status }) => status === 'completed')
    expect(kept.files.map(({ key }) => key)).toEqual(ready.map(({ key }) => key))
  })
})
