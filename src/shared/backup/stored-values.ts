import type { BackupExportItem } from './manifest'

/**
 * In the same entry: the records of pictures that a model has ordered in a chat. The chat itself only names the record,
 * and the rest of that history is in no backup.
 */
export const ORDERED_IMAGES = 'ordered-images'

/** Values that travel together in one entry, each with what people choose to have it in the backup. */
export const SESSION_SETTINGS_KEYS: Readonly<Partial<Record<BackupExportItem, readonly string[]>>> = {
  conversations: ['chat-session-settings', 'picture-session-settings'],
  setting: ['agent-soul', 'agent-memories', 'agent-memories-auto-scan-done'],
  copilot: ['copilot-memories', 'copilot-memory-owners', 'copilot-memory-state-tokens'],
}
