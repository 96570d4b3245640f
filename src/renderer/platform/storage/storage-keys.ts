import { getKnownFilePath } from './file-paths'

/** The fixed keys of values. */
export const StorageKey = {
  /** All chats of old versions; only the migration reads it. */
  ChatSessions: 'chat-sessions',
  Configs: 'configs',
  Settings: 'settings',
  /** A settings record that could not be read as a whole, as it was. */
  KeptSettings: 'keptSettings',
  MyCopilots: 'myCopilots',
  ConfigVersion: 'configVersion',
  RemoteConfig: 'remoteConfig',
  /** The chat list of older versions. */
  ChatSessionsList: 'chat-sessions-list',
  /** Chat settings of older versions, carried along by backups. */
  ChatSessionSettings: 'chat-session-settings',
  PictureSessionSettings: 'picture-session-settings',
  AuthInfo: 'authInfo',
  /** How to undo a restore that is under way. */
  RestoreJournal: 'restore-journal',
  /** What damage has left without its chats. */
  FilesOfLostChats: 'files-of-lost-chats',
} as const

/** Keys that are made of ids. */
export const StorageKeyGenerator = {
  /** A value: one whole chat. */
  session: (sessionId: string) => `session:${sessionId}`,
  /** A value as it was before a backup took its place. */
  beforeRestore: (key: string) => `before-restore:${key}`,
  /** A blob: one picture as a data URL, under a new key each time. */
  picture: (tag: string) => `picture:${tag}:${crypto.randomUUID()}`,
  /** A blob: the parsed text of a picked file. */
  fileUniqKey: (file: File) => getFileUniqKey(file),
  /** A blob: the parsed text of a web page. */
  linkUniqKey: (url: string) => `link:${url}`,
}

const KEY_PROPERTY = '__parlaneFileUniqKey'

/** Names a picked file for as long as the object lives, also when its path becomes known later. */
export function getFileUniqKey(file: File & { [KEY_PROPERTY]?: string }): string {
  const known = file[KEY_PROPERTY]
  if (known !== undefined) return known
  const key = `file:${getKnownFilePath(file) || file.name}-${file.size}-${file.lastModified}`
  Object.defineProperty(file, KEY_PROPERTY, { value: key })
  return key
}

/** Stands for a file that was picked before the last start: it has the name and the key, and holds nothing. */
export function recallPickedFile(name: string, type: string, key: string): File {
  return Object.defineProperty(new File([], name, { type }), KEY_PROPERTY, { value: key })
}
