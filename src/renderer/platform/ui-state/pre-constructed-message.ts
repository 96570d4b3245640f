import type { DraftFile, PreprocessedFile } from './draft-files'

/** A draft as everybody reads it who does not write in it: the clean-up of blobs, for instance. */
export interface PreConstructedMessage {
  /** Reserved when the first file comes in, since a large one is then already indexed for that message. */
  draftMessageId?: string
  text: string
  pictureKeys: string[]
  files: readonly DraftFile[]
  /** Those that are ready, in the order in which they were attached. */
  preprocessedFiles: PreprocessedFile[]
}

export const defaultPreConstructedMessageState: PreConstructedMessage = {
  text: '',
  pictureKeys: [],
  files: [],
  preprocessedFiles: [],
}
