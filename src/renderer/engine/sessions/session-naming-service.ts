import { isExpectedGenerationError } from '../../../shared/models/generation/expected-errors'
import type { Session } from '../../../shared/session/session'
import { languageNameMap } from '../../../shared/settings/languages'
import type { Settings } from '../../../shared/settings/settings'
import {
  buildNameGenerationAttemptKey,
  getCurrentThreadNamingIdentity,
  isNameGenerationAttemptKeyForSession,
  NAME_GENERATION_IDLE_COOLDOWN_MS,
  resolveAutoTitleAction,
  sanitizeGeneratedSessionName,
} from '../../core/session/auto-title'
import { nameConversation } from '../../core/session/name-conversation'
import { SessionNotFoundError } from '../../core/session/session-errors'
import type { TextRequest } from './ask-for-text'
import type { SessionUpdater } from './session-service'

export interface SessionNamingOptions {
  sessions: SessionUpdater
  settings: { getSettings(): Settings }
  askForText(request: TextRequest): Promise<string>
  reportUnexpectedError(error: unknown): void
}

/** What a conversation waits for that has no name yet; without an attempt it can have one at the next change. */
type Attempt =
  | { state: 'pending'; timer: ReturnType<typeof setTimeout> }
  | { state: 'active'; stop: AbortController }
  /** Until no reply is being written. */
  | { state: 'deferred' }
  | { state: 'cooling'; until: number }

/** The beginning of a reply may help to find the name. */
const HEAD_START = 1000
const SILENCE_LIMIT = 60_000
const MOST_MESSAGES = 4
/** The own model of these chats only draws. */
const MODEL_FOR_PICTURES = 'gpt-4o-mini'

/** Gives chats and their threads a name as soon as they have one message and the beginning of an answer. */
export class SessionNamingService {
  private readonly attempts = new Map<string, Attempt>()

  constructor(private readonly options: SessionNamingOptions) {}

  /** After every change of a chat. */
  syncAutoTitle(session: Session): void {
    if (this.options.settings.getSettings().autoGenerateTitle === false) return
    const action = resolveAutoTitleAction(session)
    if (!action) return
    const identity = getCurrentThreadNamingIdentity(session)
    const kind = action === 'session-and-thread' ? 'name' : 'thread'
    const key = buildNameGenerationAttemptKey(kind, session.id, identity)
    if (!this.mayBegin(key, session)) return
    // The name is for this conversation only, and only while it still has none.
    const isWanted = (latest: Session) =>
      getCurrentThreadNamingIdentity(latest) === identity && resolveAutoTitleAction(latest) === action
    const timer = setTimeout(() => this.attempt(key, session.id, isWanted), HEAD_START)
    this.attempts.set(key, { state: 'pending', timer })
  }

  /** For a chat that is deleted. */
  clearSessionState(sessionId: string): void {
    for (const [key, attempt] of this.attempts) {
      if (!isNameGenerationAttemptKeyForSession(key, sessionId)) continue
      if (attempt.state === 'pending') clearTimeout(attempt.timer)
      if (attempt.state === 'active') attempt.stop.abort()
      this.attempts.delete(key)
    }
  }

  private mayBegin(key: string, session: Session): boolean {
    const attempt = this.attempts.get(key)
    if (attempt?.state === 'deferred') return !isAnyGenerating(session)
    if (attempt?.state === 'cooling') return Date.now() >= attempt.until
    return attempt === undefined
  }

  private async attempt(key: string, sessionId: string, isWanted: (session: Session) => boolean): Promise<void> {
    const { sessions, reportUnexpectedError } = this.options
    const attempt: Attempt = { state: 'active', stop: new AbortController() }
    this.attempts.set(key, attempt)
    let latest = await this.readUnnamed(sessionId, isWanted)
    if (latest) {
      try {
        const name = await this.findName(latest, attempt.stop.signal)
        const update = (session: Session) => (isWanted(session) ? withName(session, name) : session)
        if (name)
          await sessions.updateSessionWithMessages(sessionId, update, { preserveCachedGeneratingMessages: true })
      } catch (error) {
        const isExpected = error instanceof SessionNotFoundError || isExpectedGenerationError(error)
        if (!isExpected && !attempt.stop.signal.aborted) reportUnexpectedError(error)
      }
      latest = await this.readUnnamed(sessionId, isWanted)
    }
    if (this.attempts.get(key) !== attempt) return // The chat has been deleted.
    if (!latest) this.attempts.delete(key)
    else if (isAnyGenerating(latest)) this.attempts.set(key, { state: 'deferred' })
    else this.attempts.set(key, { state: 'cooling', until: Date.now() + NAME_GENERATION_IDLE_COOLDOWN_MS })
  }

  /** Undefined when it has a name by now, has gone, or holds another conversation. */
  private async readUnnamed(id: string, isWanted: (session: Session) => boolean): Promise<Session | undefined> {
    const session = await this.options.sessions.getSession(id).catch(() => null) // Reading tells the log.
    return session && isWanted(session) ? session : undefined
  }

  private async findName(session: Session, signal: AbortSignal): Promise<string> {
    const { language, threadNamingModel } = this.options.settings.getSettings()
    const messages = session.messages.filter(({ role }) => role !== 'system').slice(0, MOST_MESSAGES)
    const settings =
      session.type === 'picture' ? { ...session.settings, modelId: MODEL_FOR_PICTURES } : session.settings
    const answer = await this.options.askForText({
      session: { ...session, settings },
      messages: nameConversation(messages, languageNameMap[language]),
      firstChoice: threadNamingModel,
      silenceLimit: SILENCE_LIMIT,
      signal,
    })
    return sanitizeGeneratedSessionName(answer)
  }
}

function withName(session: Session, name: string): Session {
  const isThread = resolveAutoTitleAction(session) === 'thread'
  return isThread ? { ...session, threadName: name } : { ...session, name, threadName: name }
}

function isAnyGenerating({ messages }: Session): boolean {
  return messages.some(({ generating }) => generating)
}
