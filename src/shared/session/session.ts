import { z } from 'zod'
import { lenient } from '../lenient'
import { SessionPromptContextSnapshotSchema, SessionSettingsSchema } from '../settings/session-settings'
import { MessageSchema } from './message'

// Times are milliseconds since the epoch.

export const ImageSourceSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('url'), url: z.string() }),
  z.object({ type: z.literal('storage-key'), storageKey: z.string() }),
])
export type ImageSource = z.infer<typeof ImageSourceSchema>

/** One compaction: the summary stands for everything up to the boundary message. */
export const CompactionPointSchema = z.object({
  summaryMessageId: z.string(),
  boundaryMessageId: z.string(),
  createdAt: z.number(),
})
export type CompactionPoint = z.infer<typeof CompactionPointSchema>

export const MessageForkListSchema = z.object({
  id: z.string(),
  messages: z.array(MessageSchema),
})
export type MessageForkList = z.infer<typeof MessageForkListSchema>

/**
 * The branches that start after one message. The list at `position` is the one shown and is kept empty: its
 * messages are those of the host list, from behind the anchor and its summaries to the end.
 */
export const MessageForkSchema = z.object({
  position: z.int(),
  lists: z.array(MessageForkListSchema),
  createdAt: z.number(),
})
export type MessageFork = z.infer<typeof MessageForkSchema>

/** An earlier, archived stretch of the conversation. */
export const SessionThreadSchema = z.object({
  id: z.string(),
  name: z.string(),
  messages: z.array(MessageSchema),
  createdAt: z.number(),
  compactionPoints: z.array(CompactionPointSchema).optional(),
  sessionPromptContextSnapshot: lenient(SessionPromptContextSnapshotSchema),
})
export type SessionThread = z.infer<typeof SessionThreadSchema>

export const SessionTypeSchema = z.enum(['chat', 'picture', 'guide'])
export type SessionType = z.infer<typeof SessionTypeSchema>

const sharedWithMeta = {
  id: z.string(),
  /** Absent counts as "chat". */
  type: SessionTypeSchema.optional(),
  name: z.string(),
  picUrl: z.string().optional(),
  starred: z.boolean().optional(),
  hidden: z.boolean().optional(),
  archivedAt: z.number().optional(),
  assistantAvatarKey: z.string().optional(),
  backgroundImage: ImageSourceSchema.optional(),
}

export const SessionSchema = z.object({
  ...sharedWithMeta,
  /** The current thread. */
  messages: z.array(MessageSchema),
  copilotId: z.string().optional(),
  settings: SessionSettingsSchema.optional(),
  /** The most recent last. */
  threads: z.array(SessionThreadSchema).optional(),
  /** The name of the current thread. */
  threadName: z.string().optional(),
  /** By the id of the message that the branches follow; absent rather than empty. */
  messageForksHash: z.record(z.string(), MessageForkSchema).optional(),
  /** Those of the current thread. */
  compactionPoints: z.array(CompactionPointSchema).optional(),
})
export type Session = z.infer<typeof SessionSchema>

/** What the chat list shows, so that it needs no chat loaded. */
export const SessionMetaSchema = z.object({
  ...sharedWithMeta,
  /** Archived at start-up without being loaded, since loading it had failed before. */
  recoveryArchived: z.boolean().optional(),
})
export type SessionMeta = z.infer<typeof SessionMetaSchema>

export const SessionMetaRecordSchema = SessionMetaSchema.extend({
  /** Larger comes first. */
  sortOrder: z.number(),
  createdAt: z.number(),
})
export type SessionMetaRecord = z.infer<typeof SessionMetaRecordSchema>

export interface SessionMetaPage {
  items: SessionMetaRecord[]
  /** Null on the last page. */
  nextCursor: number | null
  total: number
}

/** Describes one thread; kept by the id of the thread's first message. */
export interface ThreadHistoryItem {
  id: string
  name: string
  createdAt?: number
  /** The time as the language of the interface writes it. */
  createdAtLabel?: string
  firstMessageId: string
  messageCount: number
}

export function isChatSession(session: Pick<Session, 'type'>): boolean {
  return !session.type || session.type === 'chat'
}
