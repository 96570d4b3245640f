import { getPreConstructedMessages } from '../../platform/ui-state/drafts'
import type { ListWaitingFiles } from '../attachments/clean-up-long-files'
import { listQueuedMessages } from './message-queue'

/** Files that are in no chat yet: of drafts, and of messages that wait. */
export const listWaitingFiles: ListWaitingFiles = () => [
  ...getPreConstructedMessages().flatMap(({ preprocessedFiles }) => preprocessedFiles),
  ...listQueuedMessages().flatMap(({ files = [] }) => files),
]
