import type { ImageGeneration } from '../../../../shared/session/image-generation'
import type { SessionMetaRecord } from '../../../../shared/session/session'

/** What is brought forward: the program's storage, or a backup that is being imported. */
export interface MigrationData {
  getData<Value>(key: string, initial: Value): Promise<Value>
  /** Resolves when it is stored. */
  setData(key: string, value: unknown): Promise<void>
  setAll(values: Readonly<Record<string, unknown>>): Promise<void>
  /** By their keys. Those that are stored stay, and so do records of the list. */
  addChats(chats: Readonly<Record<string, unknown>>): Promise<void>
  setBlob?(key: string, text: string): Promise<void>
  addToChatList(records: readonly SessionMetaRecord[]): Promise<void>
  /** To the history of images. Those that are in it stay. */
  addImages(records: readonly ImageGeneration[]): Promise<void>
}

/**
 * Resolves to true when the program has to start again afterwards. A step that was interrupted runs again at the next
 * start, over what it has already changed.
 */
export type MigrationStep = (data: MigrationData) => Promise<boolean>
