// How an example chat is put together.
import type { Session } from '../../../shared/session/session'
import { countMessageWords } from '../../core/session/message-text'
import { migrateMessage } from '../../core/session/migrate-message'

/** What is said in turn: what the model is told, then questions and answers. */
export type Texts = readonly [system: string, ...questionsAndAnswers: string[]]

interface Demo extends Pick<Session, 'id' | 'name' | 'picUrl' | 'starred' | 'copilotId' | 'threadName'> {
  /** The first 24 characters of its messages' ids, which never change. */
  family: string
  texts: Texts
  /** For those that a model of the hosted service has answered: when, and how many tokens each text has. */
  answered?: { at: number; tokens: readonly number[] }
}

export function createDemo({ family, texts, answered, ...session }: Demo): Session {
  const messages = texts.map((content, index) => {
    const role = index === 0 ? 'system' : index % 2 ? 'user' : 'assistant'
    const message = migrateMessage({ id: family + String(index + 1).padStart(12, '0'), role, content })
    return {
      ...message,
      ...(role === 'assistant' && { generating: false, model: 'unknown' }),
      ...(answered && describeAnswered(answered, index, role === 'assistant')),
      ...(answered && { wordCount: countMessageWords(message) }),
    }
  })
  return { ...session, type: 'chat', messages }
}

function describeAnswered({ at, tokens }: NonNullable<Demo['answered']>, index: number, isAnswer: boolean) {
  const asked = tokens.slice(0, index + 1).reduce((sum, count) => sum + count, 0)
  return {
    timestamp: at,
    tokenCount: tokens[index],
    ...(isAnswer && { aiProvider: 'parlane-ai', model: 'ParlaneAI 4', status: [], tokensUsed: asked }),
  }
}
