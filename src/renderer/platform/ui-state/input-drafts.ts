import { atom, getDefaultStore, type PrimitiveAtom } from 'jotai'
import type { Message, MessageFile, MessageLink } from '../../../shared/session/message'
import { dropCompactionUIState } from './compaction-state'

/** What the input box of one chat holds besides the text in its editor. */
export interface PreConstructedMessage {
  /** Reserved when the first file comes in, since the file is then already indexed for that message. */
  draftMessageId?: string
  /** The text when the message was last put together. */
  text: string
  pictureKeys: string[]
  attachments: File[]
  links: { url: string }[]
  preprocessedFiles: PreprocessedFile[]
  preprocessedLinks: PreprocessedLink[]
  /** By storage key. */
  preprocessingStatus: Record<'files' | 'links', Readonly<Record<string, PreprocessingStatus | undefined>>>
  preprocessingPromises: Record<'files' | 'links', ReadonlyMap<string, Promise<unknown>>>
  message?: Message
}

export type PreprocessingStatus = 'processing' | 'completed' | 'error'

export interface PreprocessedFile extends Partial<Omit<MessageFile, 'id' | 'name' | 'fileType' | 'url'>> {
  file: File
  /** The parsed text, which is stored under `storageKey`; both are empty after a failure. */
  content: string
  storageKey: string
  /** An error code. */
  error?: string
}

export interface PreprocessedLink extends Partial<Omit<MessageLink, 'id' | 'url'>> {
  url: string
  content: string
  storageKey: string
  error?: string
}

export const defaultPreConstructedMessageState: PreConstructedMessage = {
  text: '',
  pictureKeys: [],
  attachments: [],
  links: [],
  preprocessedFiles: [],
  preprocessedLinks: [],
  preprocessingStatus: { files: {}, links: {} },
  preprocessingPromises: { files: new Map(), links: new Map() },
}

const drafts = new Map<string, PrimitiveAtom<PreConstructedMessage>>()

/** The draft of a chat, or of "new"; it lives as long as the page. */
export function inputBoxPreConstructedMessageFamily(draftKey: string): PrimitiveAtom<PreConstructedMessage> {
  const known = drafts.get(draftKey)
  if (known) return known
  const draft = atom(defaultPreConstructedMessageState)
  drafts.set(draftKey, draft)
  return draft
}

/** All drafts: the blobs that they name are in use. */
export function getPreConstructedMessages(): PreConstructedMessage[] {
  return [...drafts.values()].map(draft => getDefaultStore().get(draft))
}

/** Lets go of what the page remembers of a deleted chat. */
export function cleanupSessionAtomCache(sessionId: string): void {
  drafts.delete(sessionId)
  dropCompactionUIState(sessionId)
}
