import { belongsToOtherChat } from '../sandbox/other-chats'
import { ProgramSecrets } from './program-secrets'

/** What the tools of one chat must not reach. Without an id that is the same for all chats. */
export const createChatSecrets = (userData: string, sessionId: string | undefined) =>
  new ProgramSecrets(userData, place => belongsToOtherChat(userData, place, sessionId))
