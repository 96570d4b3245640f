// The chats that a new user finds. Load them only where they are needed: no start may wait for them.
import type { Session } from '../../../shared/session/session'
import { diagramsForCN, diagramsForEN } from './diagrams'
import { chineseSessions, generalSessions } from './general'
import { snakeGameForCN, snakeGameForEN } from './snake-game'

// The list of chats shows them from the last to the first, below those that are pinned.
export const defaultSessionsForEN: readonly Session[] = [snakeGameForEN, diagramsForEN, ...generalSessions]
export const defaultSessionsForCN: readonly Session[] = [
  snakeGameForCN,
  diagramsForCN,
  ...chineseSessions,
  ...generalSessions,
]

/** Whoever has nothing but these has never had an answer. */
export const builtInTemplateSessionIds: ReadonlySet<string> = new Set(
  [...defaultSessionsForEN, ...defaultSessionsForCN].map(({ id }) => id),
)
