import type { BackupExportItem } from './manifest'

/** Values that travel together in one entry, each with what people choose to have it in the backup. */
export const SESSION_SETTINGS_KEYS: Readonly<Partial<Record<BackupExportItem, readonly string[]>>> = {
  conversations: ['chat-session-settings', 'picture-session-settings'],
  setting: ['agent-soul', 'agent-memories', 'agent-memories-auto-scan-done'],
  copilot: ['copilot-memories', 'copilot-memory-owners', 'copilot-memory-state-tokens'],
}
