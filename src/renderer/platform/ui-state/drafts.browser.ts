/*
 * Drives drafts as a page does and checks what comes out on the other side. Text, pictures and
 * files go in through `Draft` and are read back through the atoms, through `record`, or through a
 * fresh `new Draft(id)`, which knows only what has been stored and so stands for the page after a
 * restart. `getDraft` gives the object still held in memory instead. The tests share that map of
 * drafts and `localStorage`, so chat ids matter: `new` can serve again because `moveDraft` has
 * taken its draft away.
 */
import { getDefaultStore } from 'jotai'
import { describe, expect, test, vi } from 'vitest'
import { platform } from '../desktop/platform'
import { storage } from '../storage'
import { getCompactionUIState, setCompactionUIState } from './compaction-state'
import type { PreprocessedFile } from './draft-files'
import {
  cleanupSessionAtomCache,
  Draft,
  getDraft,
  getPreConstructedMessages,
  inputBoxPreConstructedMessageFamily,
  moveDraft,
} from './drafts'
import { recallLatestEntries } from './kept-twice'

/**
 * Goes past `getDraft`, so that asking creates no draft: a chat without one gives the default
 * state.
 */
const read = (chatId: string) => getDefaultStore().get(inputBoxPreConstructedMessageFamily(chatId))

test('whoever only reads a draft sees each change, also after it has moved to another chat', () => {
  const draft = getDraft('new')
  const watched: string[] = []
  // Subscribed while `a` has no draft. Typing in `new` makes this atom compute again, but it gives
  // the same default object, so the listener stays silent until the move.
  const stop = getDefaultStore().sub(inputBoxPreConstructedMessageFamily('a'), () => watched.push(read('a').text))
  draft.setText('Look')
  draft.fillPicture(draft.reservePicture(), 'picture:1')
  expect(read('new')).toMatchObject({ text: 'Look', pictureKeys: ['picture:1'], files: [] })
  // `record` is built once per content object. A new one at every reading would wake the readers
  // of this draft whenever another draft changes.
  expect(read('new')).toBe(read('new'))

  moveDraft('new', 'a')
  expect(read('a')).toMatchObject({ text: 'Look', pictureKeys: ['picture:1'] })
  expect(read('new')).toMatchObject({ text: '', pictureKeys: [] })
  // Whoever held the draft before the move still has the same object, which now stands under `a`.
  draft.setText('Look here')
  expect(watched).toEqual(['Look', 'Look here'])
  stop()
})

test('a long text from before the last start may have come from anywhere', () => {
  localStorage.setItem('draft-old', 'x'.repeat(500))
  // The constructor has no earlier text to compare with, so all 500 characters count as added at
  // once.
  expect(new Draft('old').holdsTextOfOthers).toBe(true)
})

test('a draft goes with its chat', () => {
  getDraft('b').setText('A last thought')
  // `setText` alone stores only after 300 ms; without this there would be no entry for the cleanup
  // to remove.
  getDraft('b').save()
  getDraft('c').fillPicture(getDraft('c').reservePicture(), 'picture:c')
  setCompactionUIState('b', { status: 'running' })
  cleanupSessionAtomCache('b')
  expect(localStorage.getItem('draft-b')).toBeNull()
  expect(getDraft('b').text).toBe('')
  expect(getCompactionUIState('b').status).toBe('idle')
  // Other drafts are listed too, such as the one the first test left under `a`, hence `toContain`.
  expect(getPreConstructedMessages().flatMap(({ pictureKeys }) => pictureKeys)).toContain('picture:c')
})

test('what the browser had not brought to disk is there again, and nothing older takes its place', async () => {
  getDraft('sent').setText('A question')
  getDraft('written').setText('Half')
  for (const id of ['sent', 'written']) getDraft(id).save()
  // The state the browser falls back to below: `sent` still has its question, and `written` has
  // only "Half".
  const onDisk = { ...localStorage }
  getDraft('sent').submit().complete()
  getDraft('written').setText('Half a question')
  getDraft('written').fillPicture(getDraft('written').reservePicture(), 'picture:1')
  getDraft('written').save()
  await storage.flush()

  // `Object.assign` only adds and overwrites, so entries made since the snapshot have to go first.
  localStorage.clear()
  Object.assign(localStorage, onDisk)
  await recallLatestEntries()
  expect(new Draft('sent').text).toBe('')
  expect(new Draft('written').record).toMatchObject({ text: 'Half a question', pictureKeys: ['picture:1'] })

  localStorage.setItem('draft-written', 'Half a question more') // as a page whose last change reached only this place
  await recallLatestEntries()
  expect(new Draft('written').text).toBe('Half a question more')
})

test('a change that the browser has lost is there again, though it has kept a later one', async () => {
  const onDisk = { ...localStorage }
  getDraft('lost').setText('First')
  getDraft('lost').save()
  localStorage.clear()
  Object.assign(localStorage, onDisk)
  // Saved after the loss, so `localStorage` holds the newest change but lacks the one before it.
  // Looking only at the newest would miss `lost`.
  getDraft('kept').setText('Then')
  getDraft('kept').save()
  await recallLatestEntries()
  expect([new Draft('lost').text, new Draft('kept').text]).toEqual(['First', 'Then'])
})

describe('files', () => {
  const notes = new File(['a'], 'notes.md', { lastModified: 1 })

  /** Prepares files, each of which waits until the test says what becomes of it. */
  function startPreparing() {
    const begun: { signal: AbortSignal; finish(result?: Partial<PreprocessedFile>): Promise<void> }[] = []
    const prepare = (file: File, signal: AbortSignal) =>
      new Promise<PreprocessedFile>(resolve => {
        // Resolving queues the draft's own `then` before the caller's `await` goes on, so after
        // `await finish()` the result is already in the draft.
        const finish = async (result = {}) => resolve({ file, content: 'a', storageKey: 'text', ...result })
        begun.push({ signal, finish })
      })
    return { begun, prepare }
  }
  const describeFiles = ({ files }: Draft) => files.map(({ status, prepared }) => [status, prepared?.content])

  test('one that is still being prepared goes along into the chat that is made', async () => {
    const { begun, prepare } = startPreparing()
    getDraft('new').addFile(notes, prepare)
    moveDraft('new', 'made')
    // The callback belongs to the draft object and looks for the very entry it was started for;
    // the move changes neither.
    await begun[0]?.finish()
    expect(describeFiles(getDraft('made'))).toEqual([['completed', 'a']])
    expect(read('made').preprocessedFiles).toMatchObject([{ file: notes }])
    expect(getDraft('new').files).toEqual([])
  })

  test('one that is removed and attached again at once gets no late result', async () => {
    const { begun, prepare } = startPreparing()
    const draft = new Draft('removed')
    draft.addFile(notes, prepare)
    draft.removeFile(draft.files[0]?.key ?? '')
    expect([begun[0]?.signal.aborted, draft.isPreparing]).toEqual([true, false])
    draft.addFile(notes, prepare)
    // The late result carries the first entry, while the list holds a second one with the same
    // key. Entries are compared as objects, so nothing changes.
    await begun[0]?.finish({ error: 'AbortError' })
    expect(describeFiles(draft)).toEqual([['processing', undefined]])
    await begun[1]?.finish()
    expect(describeFiles(draft)).toEqual([['completed', 'a']])
  })

  test('one that could not be read gives way when people have mended it and attach it again', async () => {
    const { begun, prepare } = startPreparing()
    const draft = new Draft('mended')
    for (const name of ['locked.pdf', 'other.pdf']) draft.addFile(new File(['a'], name), prepare)
    await begun[0]?.finish({ error: 'local_parser_pdf_password_protected' })
    await begun[1]?.finish()
    for (const name of ['locked.pdf', 'other.pdf']) draft.addFile(new File(['mended'], name), prepare)
    await begun[2]?.finish()
    await begun[3]?.finish()
    // The failed `locked.pdf` gives its place to the new one of 6 bytes. The first `other.pdf` was
    // read, so its successor is added at the end: three files from four attachments.
    expect(draft.files.map(({ file, status }) => [file.name, file.size, status])).toEqual([
      ['locked.pdf', 6, 'completed'],
      ['other.pdf', 1, 'completed'],
      ['other.pdf', 6, 'completed'],
    ])
  })

  test('what is attached is there again after a restart, until it is sent', async () => {
    const { begun, prepare } = startPreparing()
    const draft = getDraft('before')
    draft.addFile(notes, prepare)
    draft.addFile(new File(['b'], 'broken.pdf'), prepare)
    draft.fillPicture(draft.reservePicture(), 'picture:1')
    // Never filled: were this place kept over the restart, `isPreparing` would stay true and hold
    // up messages for good.
    draft.reservePicture()
    const storageKey = draft.files[0]?.key
    await begun[0]?.finish({ storageKey, lineCount: 1 })
    await begun[1]?.finish({ storageKey: '', error: 'file_preprocess_failed' })
    moveDraft('before', 'restarted')

    const restarted = new Draft('restarted')
    expect(new Draft('before').record).toMatchObject({ pictureKeys: [], files: [] })
    // `toMatchObject` compares the length of lists too, so this also shows that `broken.pdf` and
    // the unfilled picture have not come back.
    expect(restarted.record).toMatchObject({
      pictureKeys: ['picture:1'],
      preprocessedFiles: [{ storageKey, lineCount: 1 }],
    })
    expect(restarted.isPreparing).toBe(false)
    // The restored entry is found by its key and replaced, so the list keeps its length of one.
    restarted.addFile(notes, prepare)
    expect(restarted.files).toHaveLength(1)
    await begun[2]?.finish({ storageKey })
    restarted.submit().complete()
    expect(new Draft('restarted').record).toMatchObject({ pictureKeys: [], files: [] })
  })

  test('the index of a long one stays only where it is sent', async () => {
    const controller = platform.getSessionAttachmentRagController()
    const deleted = vi.spyOn(controller, 'deleteAttachment').mockResolvedValue()
    const bound = vi.spyOn(controller, 'rebindAttachment').mockResolvedValue()
    const { begun, prepare } = startPreparing()
    const draft = getDraft('books')
    for (const name of ['sent.txt', 'removed.txt', 'again.txt']) draft.addFile(new File(['a'], name), prepare)
    // Gives the files the index ids 1, 2 and 3, in the order in which they were attached.
    for (const [index, { finish }] of begun.entries()) await finish({ sessionAttachmentId: index + 1 })
    moveDraft('books', 'library')
    expect(bound.mock.calls.map(([owner]) => `${owner.attachmentId} ${owner.sessionId}`)).toEqual([
      '1 library',
      '2 library',
      '3 library',
    ])
    const [sent, removed, again] = draft.files
    draft.removeFile(removed?.key ?? '')
    // Attaching a finished file again puts a new entry in its place; the old one leaves unsent,
    // and index 3 goes with it.
    if (again) draft.addFile(again.file, prepare)
    expect(deleted.mock.calls).toEqual([[2], [3]])
    // `complete` takes the files out without `replaceFiles`, the step that deletes indexes, so
    // index 1 outlives the draft.
    draft.submit().complete()
    expect([deleted.mock.calls.length, draft.files.includes(sent!)]).toEqual([2, false])
  })

  test('none is read on for a chat that is deleted', () => {
    const { begun, prepare } = startPreparing()
    getDraft('deleted').addFile(notes, prepare)
    cleanupSessionAtomCache('deleted')
    expect(begun[0]?.signal.aborted).toBe(true)
  })

  test('one that is attached twice stands there once, with its latest result', async () => {
    const { begun, prepare } = startPreparing()
    const draft = new Draft('twice')
    draft.addFile(notes, prepare)
    // Returns early, since an entry with this key is still processing: `prepare` is not called
    // again.
    draft.addFile(notes, prepare)
    expect(begun).toHaveLength(1)
    await begun[0]?.finish({ error: 'file_preprocess_failed' })
    draft.addFile(new File(['a'], 'notes.md', { lastModified: 1 }), prepare)
    await begun[1]?.finish()
    expect(describeFiles(draft)).toEqual([['completed', 'a']])
    expect(draft.record.preprocessedFiles).toHaveLength(1)
  })

  test('only what was sent leaves the draft, and the next message is another one', async () => {
    const { begun, prepare } = startPreparing()
    const draft = new Draft('sent')
    draft.addFile(notes, prepare)
    await begun[0]?.finish()
    const { draftMessageId, preprocessedFiles, complete } = draft.submit()
    expect([draftMessageId, preprocessedFiles.length]).toEqual([expect.any(String), 1])
    const more = new File(['b'], 'more.md')
    draft.addFile(more, prepare)
    // Filters by the lists as they were at `submit`, so `more.md`, added afterwards, stays.
    complete()
    expect(draft.files.map(({ file }) => file)).toEqual([more])
    // `complete` has cleared the id; kept, it would give two messages the same one.
    expect(draft.submit().draftMessageId).not.toBe(draftMessageId)
  })
})
