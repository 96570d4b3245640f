/*
 * Draws a found message with the same component as the chat, after `cutToWords` has reduced it to
 * what stands around the words. The contexts hand the words and the assistant's face down to
 * whatever reads them inside, and code blocks start collapsed to keep a result short.
 */
import { useMemo } from 'react'
import type { Message as MessageRecord } from '../../../../shared/session/message'
import type { Session } from '../../../../shared/session/session'
import { Message } from '../../chat/message/message'
import { AssistantFaceContext } from '../../chat/message/message-avatar'
import { FoundWordsContext } from '../../render/components/found-words'
import { BlockCodeCollapsedStateProvider } from '../../render/markdown/code/collapsed-state'
import { cutToWords } from './cut-to-words'

interface HitMessageProps {
  session: Session
  message: MessageRecord
  words: string
}

/** A message among the results. Nothing in it can be pressed: a click anywhere leads to it. */
export function HitMessage({ session, message, words }: HitMessageProps) {
  // A session without a type counts as a chat, for the face as well as for the message.
  const { id, assistantAvatarKey: avatarKey, picUrl, type = 'chat' } = session
  const shown = useMemo(() => cutToWords(message, words), [message, words])
  // A new object on each render would make every reader of the context render again.
  const face = useMemo(() => ({ avatarKey, picUrl, sessionType: type }), [avatarKey, picUrl, type])
  return (
    <div inert className="[--parlane-msg-font-size:0.8125rem]">
      <FoundWordsContext value={words}>
        <AssistantFaceContext value={face}>
          <BlockCodeCollapsedStateProvider defaultCollapsed>
            <Message
              id={`found-${message.id}`}
              msg={shown}
              sessionId={id}
              sessionType={type}
              buttonGroup="none"
              readOnly
            />
          </BlockCodeCollapsedStateProvider>
        </AssistantFaceContext>
      </FoundWordsContext>
    </div>
  )
}
