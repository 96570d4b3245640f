/**
 * What is being written in each chat. A draft outlives the box it is written in, goes along when a chat is made of it,
 * and loses only what has been sent: whoever changes one does it here.
 */
import { type Atom, atom, getDefaultStore } from 'jotai'
import { bringsTextOfOthers } from '../../core/session/added-text'
import { storage } from '../storage'
import { beforeClosing } from '../storage/closing'
import { getFileUniqKey } from '../storage/storage-keys'
import { dropCompactionUIState } from './compaction-state'
import {
  clearFilePreprocessing,
  completeFilePreprocessing,
  type DraftAttachments,
  type DraftFile,
  type DraftPicture,
  markFileProcessing,
  type PreprocessedFile,
} from './draft-files'
import { keepTwice } from './kept-twice'
import { attempt } from './local-storage'
import { deleteIndexes, moveIndexes } from './long-draft-files'
import { defaultPreConstructedMessageState, type PreConstructedMessage } from './pre-constructed-message'
import { listChatsWithAttachments, readAttachments, storeAttachments } from './stored-attachments'
import { NEW_SESSION } from './ui-store'
import { withoutSubmitted } from './without-submitted'

/** A change of the text is kept after this time, in milliseconds. */
const KEPT_AFTER = 300

/** All that one draft holds. */
interface DraftContent extends DraftAttachments {
  draftMessageId?: string
  text: string
}

/** Reads a file for a message. It ends promptly when the signal fires, and never rejects: a failure is a result. */
export type PrepareFile = (file: File, signal: AbortSignal) => Promise<PreprocessedFile>

/** A message on its way into the chat. */
export interface Submission
  extends Pick<PreConstructedMessage, 'draftMessageId' | 'pictureKeys' | 'preprocessedFiles'> {
  text: string
  /** It is stored: what it holds leaves the draft, what was added since stays. */
  complete(): void
  /** Nothing more comes of it. */
  end(): void
}

const EMPTY: DraftContent = { text: '', pictures: [], files: [] }

type TextChange = (text: string) => string

const drafts = new Map<string, Draft>()

/** Of a chat, or of the one that does not exist yet. */
export function getDraft(chatId: string): Draft {
  const known = drafts.get(chatId)
  if (known) return known
  const draft = new Draft(chatId)
  drafts.set(chatId, draft)
  return draft
}

/** For a chat that has just been made. Whoever still writes in the old box writes for the new chat. */
export function moveDraft(from: string, to: string): void {
  const draft = getDraft(from)
  drafts.delete(from)
  drafts.set(to, draft)
  draft.moveTo(to)
}

/** Counts the changes of all drafts, for the atoms that show them. */
const changes = atom(0)
const shown = new Map<string, Atom<PreConstructedMessage>>()

/** The draft of a chat, or of "new", for reading. */
export function inputBoxPreConstructedMessageFamily(draftKey: string): Atom<PreConstructedMessage> {
  const known = shown.get(draftKey)
  if (known) return known
  const draft = atom(get => {
    get(changes)
    return drafts.get(draftKey)?.record ?? defaultPreConstructedMessageState
  })
  shown.set(draftKey, draft)
  return draft
}

/** All drafts: the blobs that they name are in use. */
export function getPreConstructedMessages(): PreConstructedMessage[] {
  for (const chatId of listChatsWithAttachments()) getDraft(chatId) // also those that nobody has opened since the start
  return [...drafts.values()].map(draft => draft.record)
}

/** Lets go of what the page remembers of a deleted chat. */
export function cleanupSessionAtomCache(sessionId: string): void {
  getDraft(sessionId).clear()
  drafts.delete(sessionId)
  shown.delete(sessionId)
  dropCompactionUIState(sessionId)
}

export class Draft {
  private content: DraftContent
  private known: { content: DraftContent; record: PreConstructedMessage } | undefined
  private submission: Submission | undefined
  private readonly preparations = new WeakMap<DraftFile, AbortController>()
  /** How many lots of files are still on their way in. */
  private arriving = 0
  /** Sends the message that waits for its attachments. */
  private held: (() => void) | undefined
  private writing: ReturnType<typeof setTimeout> | undefined
  /** While an input method composes a word, changes from elsewhere would break it off: they wait here. */
  private waiting: TextChange[] | undefined
  private readonly listeners = new Set<() => void>()
  /** Somebody else may have written a part of the text. */
  holdsTextOfOthers: boolean

  /** Its chat changes when one is made of it. */
  constructor(public chatId: string) {
    const text = attempt('read a draft', () => localStorage.getItem(textKey(chatId))) ?? ''
    this.content = { ...EMPTY, ...attempt('read the attachments of a draft', () => readAttachments(chatId)), text }
    this.holdsTextOfOthers = bringsTextOfOthers('', text) // Nobody knows any more how it came there.
  }

  get text(): string {
    return this.content.text
  }

  /** Only new lists, so that screens can compare. */
  get pictures(): readonly DraftPicture[] {
    return this.content.pictures
  }

  get files(): readonly DraftFile[] {
    return this.content.files
  }

  /** Something of it is not ready to be sent yet. */
  get isPreparing(): boolean {
    const { pictures, files } = this
    return (
      this.arriving > 0 ||
      pictures.some(({ storageKey }) => !storageKey) ||
      files.some(({ status }) => status === 'processing')
    )
  }

  /** People have sent it, and it waits for its attachments. */
  get isHeld(): boolean {
    return this.held !== undefined
  }

  /** The same as long as nothing changes. */
  get record(): PreConstructedMessage {
    if (this.known?.content !== this.content) {
      const { pictures, ...content } = this.content
      const record = {
        ...content,
        pictureKeys: pictures.flatMap(({ storageKey }) => storageKey ?? []),
        preprocessedFiles: content.files.flatMap(({ prepared }) => prepared ?? []),
      }
      this.known = { content: this.content, record }
    }
    return this.known.record
  }

  get isSubmitting(): boolean {
    return this.submission !== undefined
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  // Text

  /** What people have written, or brought in from elsewhere. */
  setText(text: string): void {
    this.holdsTextOfOthers = text !== '' && (this.holdsTextOfOthers || bringsTextOfOthers(this.text, text))
    this.replaceText(text)
  }

  private replaceText(text: string): void {
    if (text === this.text) return
    this.writing ??= setTimeout(() => this.save(), KEPT_AFTER)
    this.change({ text })
  }

  /** For everybody but the field that the text is written in. */
  changeText(change: TextChange): void {
    if (this.waiting) this.waiting.push(change)
    else this.replaceText(change(this.text))
  }

  beginComposition(): void {
    this.waiting ??= []
  }

  endComposition(text: string): void {
    const changes = this.waiting
    this.waiting = undefined
    this.setText(applyAll(changes, text))
  }

  /** Keeps a text that still waits: the box goes away, or the window closes. */
  save(): void {
    if (this.writing !== undefined) this.store()
  }

  // Pictures

  /** Holds a place for a picture that is on its way, and gives its id. */
  reservePicture(): string {
    const id = crypto.randomUUID()
    this.change({ pictures: [...this.pictures, { id }] })
    return id
  }

  /** Nothing happens when the place has been removed meanwhile. */
  fillPicture(id: string, storageKey: string): void {
    this.change({ pictures: this.pictures.map(picture => (picture.id === id ? { id, storageKey } : picture)) })
  }

  removePicture(id: string): void {
    this.change({ pictures: this.pictures.filter(picture => picture.id !== id) })
  }

  // Files

  /** Runs what brings files in. Until they are there, messages wait for them. */
  async receiveFiles(bring: () => Promise<void>): Promise<void> {
    this.arriving++
    this.notify()
    try {
      await bring()
    } finally {
      this.arriving--
      this.notify()
    }
  }

  /** Has the file prepared, anew when it is attached already. */
  addFile(file: File, prepare: PrepareFile): void {
    const waiting: DraftFile = { key: getFileUniqKey(file), file, status: 'processing' }
    if (this.files.some(({ key, status }) => key === waiting.key && status === 'processing')) return
    const preparation = new AbortController()
    this.preparations.set(waiting, preparation)
    const { draftMessageId = crypto.randomUUID() } = this.content
    this.replaceFiles(markFileProcessing(this.files, waiting), { draftMessageId })
    prepare(file, preparation.signal).then(prepared =>
      this.change({ files: completeFilePreprocessing(this.files, waiting, prepared) }),
    )
  }

  /** Its preparation ends as well. */
  removeFile(key: string): void {
    this.endPreparations(this.files.filter(file => file.key === key))
    this.replaceFiles(clearFilePreprocessing(this.files, key))
  }

  /** Those that leave will not be sent. */
  private replaceFiles(files: readonly DraftFile[], others: Partial<DraftContent> = {}): void {
    deleteIndexes(this.files.filter(file => !files.includes(file)))
    this.change({ ...others, files })
  }

  private endPreparations(files: readonly DraftFile[]): void {
    for (const file of files) this.preparations.get(file)?.abort()
  }

  // The way into a chat

  /** Calls it once everything is ready. Only the latest one counts. */
  hold(send: () => void): void {
    this.held = send
    this.notify()
  }

  submit(text = this.text): Submission {
    const { pictures, files, record } = this
    const { draftMessageId, pictureKeys, preprocessedFiles } = record
    const submission: Submission = {
      draftMessageId,
      text,
      pictureKeys,
      preprocessedFiles,
      complete: () => {
        this.changeText(current => withoutSubmitted(current, text))
        this.holdsTextOfOthers = bringsTextOfOthers('', this.text)
        this.store()
        this.change({
          draftMessageId: undefined,
          pictures: this.pictures.filter(picture => !pictures.includes(picture)),
          files: this.files.filter(file => !files.includes(file)),
        })
        void storage.flush() // At once: what was sent must not come back with the next start.
      },
      end: () => {
        if (this.submission !== submission) return // Others have been sent since.
        this.submission = undefined
        this.notify()
      },
    }
    this.submission = submission
    this.notify()
    return submission
  }

  /** The reply to what was sent has begun. The next message may follow, however long the last one's way still takes. */
  endSubmission(): void {
    this.submission?.end()
  }

  /** The chat is gone, and nobody will ask for it. */
  clear(): void {
    this.endPreparations(this.files)
    deleteIndexes(this.files)
    this.held = undefined
    this.content = EMPTY
    this.notify()
    this.store()
    storeAttachments(this.chatId, this.content)
  }

  moveTo(chatId: string): void {
    keepTwice(textKey(this.chatId), null)
    storeAttachments(this.chatId, EMPTY)
    this.chatId = chatId
    moveIndexes(this.files, chatId)
    this.store()
    storeAttachments(this.chatId, this.content)
    this.notify()
  }

  private change(content: Partial<DraftContent>): void {
    this.content = { ...this.content, ...content }
    if (content.pictures || content.files) storeAttachments(this.chatId, this.content)
    this.notify()
  }

  private store(): void {
    clearTimeout(this.writing)
    this.writing = undefined
    keepTwice(textKey(this.chatId), applyAll(this.waiting, this.text) || null)
  }

  private notify(): void {
    const send = this.isPreparing ? undefined : this.held
    if (send) this.held = undefined
    getDefaultStore().set(changes, count => count + 1)
    for (const listener of this.listeners) listener()
    if (send) queueMicrotask(send) // after the box has been drawn again
  }
}

beforeClosing(() => {
  for (const draft of drafts.values()) draft.save()
})

const textKey = (chatId: string) => (chatId === NEW_SESSION ? 'new-chat' : `draft-${chatId}`)

const applyAll = (changes: readonly TextChange[] = [], text: string) =>
  changes.reduce((changed, change) => change(changed), text)
