/**
 * What is being written in each chat. A draft outlives the box it is written in, goes along when a new chat gets its
 * place in the list, and loses only what has been sent: whoever changes one does it here.
 */
import { getDefaultStore } from 'jotai'
import { getLogger } from '../../../platform/logging/logger'
import {
  defaultPreConstructedMessageState,
  inputBoxPreConstructedMessageFamily,
} from '../../../platform/state/input-drafts'
import { beforeClosing } from '../../../platform/storage/closing'
import { NEW_SESSION } from '../../../platform/ui-state/ui-store'
import { withoutSubmitted } from './without-submitted'

/** The text is kept after this time without a change, in milliseconds. */
const QUIET_TIME = 300

type TextChange = (text: string) => string

export interface Submission {
  text: string
  pictureKeys: readonly string[]
  /** The message is stored: what it holds leaves the draft, what was added since stays. */
  complete(): void
  /** Nothing more comes of it. */
  end(): void
}

const log = getLogger('drafts')
const drafts = new Map<string, Draft>()

/** Of a chat, or of the one that does not exist yet. */
export function getDraft(chatId: string): Draft {
  const known = drafts.get(chatId)
  if (known) return known
  const draft = new Draft(chatId)
  drafts.set(chatId, draft)
  return draft
}

/** For a chat that has just been made out of another one's draft. Who still writes in the old box writes for the new chat. */
export function moveDraft(from: string, to: string): void {
  const draft = getDraft(from)
  drafts.delete(from)
  drafts.set(to, draft)
  draft.moveTo(to)
}

export class Draft {
  #chatId: string
  #text: string
  #writing: ReturnType<typeof setTimeout> | undefined
  /** While an input method composes a word, changes from elsewhere would break it off: they wait here. */
  #waiting: TextChange[] | undefined
  #submission: Submission | undefined
  readonly #listeners = new Set<() => void>()

  constructor(chatId: string) {
    this.#chatId = chatId
    this.#text = attempt('read', () => localStorage.getItem(textKey(chatId))) ?? ''
  }

  get chatId(): string {
    return this.#chatId
  }

  get text(): string {
    return this.#text
  }

  /** A message made of it is on its way into the chat. */
  get isSubmitting(): boolean {
    return this.#submission !== undefined
  }

  /** Called after every change of the text. */
  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  setText(text: string): void {
    if (text === this.#text) return
    this.#text = text
    clearTimeout(this.#writing)
    this.#writing = setTimeout(() => this.save(), QUIET_TIME)
    this.#notify()
  }

  changeText(change: TextChange): void {
    if (this.#waiting) this.#waiting.push(change)
    else this.setText(change(this.#text))
  }

  beginComposition(): void {
    this.#waiting ??= []
  }

  endComposition(text = this.#text): void {
    const changes = this.#waiting
    this.#waiting = undefined
    this.setText(applyAll(changes, text))
  }

  /** Keeps the text now, for when the box goes away or the window closes. */
  save(): void {
    if (this.#writing === undefined) return
    clearTimeout(this.#writing)
    this.#writing = undefined
    this.#store()
  }

  submit(): Submission {
    const { pictureKeys } = getDefaultStore().get(this.#record)
    const submission: Submission = {
      text: this.#text,
      pictureKeys,
      complete: () => {
        this.changeText(text => withoutSubmitted(text, submission.text))
        this.#store() // At once: what was sent must not come back with the next start.
        getDefaultStore().set(this.#record, record => ({
          ...record,
          pictureKeys: record.pictureKeys.filter(key => !pictureKeys.includes(key)),
        }))
      },
      end: () => {
        if (this.#submission !== submission) return
        this.#submission = undefined
        this.#notify()
      },
    }
    this.#submission = submission
    this.#notify()
    return submission
  }

  moveTo(chatId: string): void {
    const from = this.#record
    const record = getDefaultStore().get(from)
    getDefaultStore().set(from, defaultPreConstructedMessageState)
    attempt('remove', () => localStorage.removeItem(textKey(this.#chatId)))
    this.#chatId = chatId
    getDefaultStore().set(this.#record, record)
    this.#store()
    this.#notify()
  }

  get #record() {
    return inputBoxPreConstructedMessageFamily(this.#chatId)
  }

  #store(): void {
    const key = textKey(this.#chatId)
    const text = applyAll(this.#waiting, this.#text)
    attempt('keep', () => (text ? localStorage.setItem(key, text) : localStorage.removeItem(key)))
  }

  #notify(): void {
    for (const listener of this.#listeners) listener()
  }
}

beforeClosing(() => {
  for (const draft of drafts.values()) draft.save()
})

const applyAll = (changes: readonly TextChange[] = [], text: string) =>
  changes.reduce((changed, change) => change(changed), text)

const textKey = (chatId: string) => (chatId === NEW_SESSION ? 'new-chat' : `draft-${chatId}`)

function attempt<Result>(what: string, run: () => Result): Result | undefined {
  try {
    return run()
  } catch (error) {
    log.warn(`Failed to ${what} a draft:`, error)
    return undefined
  }
}
