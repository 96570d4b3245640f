import type { Message, MessageFile, MessageLink } from '../../../shared/session/message'

/** A draft as everybody reads it who does not write in it: the clean-up of blobs, for instance. */
export interface PreConstructedMessage {
  /** Reserved when the first file comes in, since the file is then already indexed for that message. */
  draftMessageId?: string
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
