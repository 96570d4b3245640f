// Tokens that tell a conversation's captured prompt context that memory was switched on or off since.
import { isPlainObject } from 'es-toolkit'

const TOKEN = /^[A-Za-z0-9-]{1,128}$/

export interface CopilotMemoryStateToken {
  /** The copilot's. */
  id: string
  token: string
}

export function isMemoryStateToken(value: unknown): value is string {
  return typeof value === 'string' && TOKEN.test(value)
}

let fallbackTokens = 0

export function createMemoryStateToken(): string {
  // Absent in a page that was not loaded securely.
  if ('randomUUID' in crypto) return crypto.randomUUID()
  fallbackTokens++
  const random = Math.random().toString(36).slice(2)
  return `${Date.now().toString(36)}-${fallbackTokens.toString(36)}-${random}`
}

/** One token for both states; pass no global one for a copilot that keeps its own memory. */
export function combineMemoryStateTokens(copilotToken: unknown, globalToken: unknown): string {
  const copilot = isMemoryStateToken(copilotToken) ? copilotToken : ''
  const global = isMemoryStateToken(globalToken) ? globalToken : ''
  return copilot || global ? `${copilot}:${global}` : ''
}

/** The valid entries of a stored list. The last token of a copilot counts, at the place of its first. */
export function parseCopilotMemoryStateTokens(stored: unknown): CopilotMemoryStateToken[] {
  if (!Array.isArray(stored)) return []
  const tokens = new Map<string, string>()
  for (const entry of stored) {
    if (isPlainObject(entry) && typeof entry.id === 'string' && isMemoryStateToken(entry.token)) {
      tokens.set(entry.id, entry.token)
    }
  }
  return [...tokens].map(([id, token]) => ({ id, token }))
}
