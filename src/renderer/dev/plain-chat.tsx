// Stands in for the chat screen: the messages as text, a text area, and a button for everything that can be done.
import { memo, useState } from 'react'
import { Virtuoso } from 'react-virtuoso'
import type { Message } from '../../shared/session/message'
import { createMessage } from '../../shared/session/message'
import type { Session } from '../../shared/session/session'
import { getFork } from '../core/session/reachable-messages'
import { deleteFork, switchFork } from '../engine/messages/branches'
import { generateMore, regenerateInNewFork } from '../engine/messages/regenerate'
import { removeMessage } from '../engine/messages/remove-message'
import { saveAndResendMessage } from '../engine/messages/save-and-resend'
import { submitNewUserMessage } from '../engine/messages/send-message'
import { useGenerationStop, useMessageGenerationStop } from '../engine/messages/use-stop-operation'
import { initEmptyChatSession } from '../engine/sessions/new-session'
import { rendererApplication } from '../platform/application'

/**
 * Until somebody picks or starts a chat, the chosen id stays undefined and the first chat of the
 * list is shown. With an empty list there is no id either, so the conversation is left out and
 * only the button and the empty select remain.
 */
export function PlainChat() {
  const { sessions, sessionHooks } = rendererApplication
  const { sessionMetaList } = sessionHooks.useSessionList()
  const [chosenId, setChosenId] = useState<string>()
  const sessionId = chosenId ?? sessionMetaList[0]?.id
  const { session } = sessionHooks.useSession(sessionId)
  // The id is known only once the session has been created, so the switch to the new chat waits
  // for that.
  const startChat = async () => setChosenId((await sessions.createSession(initEmptyChatSession())).id)
  // The key on the conversation makes React mount it anew for another chat, so a half-written
  // draft doesn't move from one chat into the next.
  return (
    <section aria-label="Plain chat" className="flex h-[28rem] shrink-0 flex-col gap-2 border border-line p-2">
      <div className="flex gap-2">
        <Action name="Start a chat" run={startChat} />
        <select aria-label="Chat" value={sessionId} onChange={event => setChosenId(event.target.value)}>
          {sessionMetaList.map(({ id }, index) => (
            <option key={id} value={id}>
              Chat {index + 1}
            </option>
          ))}
        </select>
      </div>
      {session && <Conversation key={session.id} session={session} />}
    </section>
  )
}

/**
 * Holds the draft for the whole chat: "Send" makes a new message of it, and each row gets it too,
 * for "Send edited".
 */
function Conversation({ session }: { session: Session }) {
  const { generationHooks } = rendererApplication
  const { requestStop, status } = useGenerationStop(session.id)
  const isGenerating = generationHooks.useGeneration(session.id) !== undefined
  const [text, setText] = useState('')
  const send = () =>
    submitNewUserMessage(session.id, {
      newUserMsg: createMessage('user', text),
      needGenerating: true,
      // The draft is emptied only when this callback runs, not at the click, so the text stays in
      // the area as long as the user message isn't ready.
      onUserMessageReady: () => setText(''),
    })
  // The list opens at its last message: five messages give index 4, and none give 0 instead of -1.
  // It follows new output only while it is already scrolled to the end. In the output field a stop
  // status other than idle comes first, then generating, then ready.
  return (
    <>
      <Virtuoso
        className="min-h-0 flex-1"
        data={session.messages}
        computeItemKey={(_, message) => message.id}
        initialTopMostItemIndex={Math.max(0, session.messages.length - 1)}
        followOutput="auto"
        increaseViewportBy={1500}
        itemContent={(_, message) => (
          <MessageRow
            sessionId={session.id}
            message={message}
            branches={getFork(session.messageForksHash, message.id)?.lists.length ?? 0}
            draft={text}
          />
        )}
      />
      <textarea aria-label="Message" rows={2} value={text} onChange={event => setText(event.target.value)} />
      <div className="flex items-center gap-2">
        <Action name="Send" run={send} />
        <Action name="Stop" run={requestStop} />
        <output>{status === 'idle' ? (isGenerating ? 'generating' : 'ready') : status}</output>
      </div>
    </>
  )
}

interface MessageRowProps {
  sessionId: string
  message: Message
  /** Those that start behind the message. */
  branches: number
  /** What "Send edited" puts in place of the message. */
  draft: string
}

/**
 * Memo skips a row whose props are all unchanged. The draft is one of them, so each keystroke in
 * the text area draws every mounted row again.
 */
const MessageRow = memo(({ sessionId, message, branches, draft }: MessageRowProps) => {
  const { requestStop } = useMessageGenerationStop(sessionId, message.id)
  const { id, role, contentParts, generating, finishReason, error, status } = message
  // Keeps the id and all other fields of the message but replaces its whole content with one text
  // part, so parts of other kinds are not carried into the edited message.
  const edited: Message = { ...message, contentParts: [{ type: 'text', text: draft }] }
  // The small line joins only what is set: a reply that is generating, with one status and no
  // finish reason or error, reads as "generating" and the type of that status. The branch buttons
  // need at least one branch behind the message.
  return (
    <article aria-label={role} data-generating={generating ?? false} className="border-b border-line py-1">
      <Text text={contentParts.map(describePart).join('\n')} />
      <small>
        {[generating && 'generating', finishReason, error, ...(status ?? []).map(({ type }) => type)]
          .filter(Boolean)
          .join(', ')}
      </small>
      <div className="flex flex-wrap gap-2 text-xs">
        {role === 'assistant' && <Action name="Regenerate" run={() => regenerateInNewFork(sessionId, message)} />}
        {role === 'user' && <Action name="Send edited" run={() => saveAndResendMessage(sessionId, edited)} />}
        <Action name="Reply below" run={() => generateMore(sessionId, id)} />
        <Action name="Delete" run={() => removeMessage(sessionId, id)} />
        {generating && <Action name="Stop this reply" run={requestStop} />}
        {branches > 0 && <Action name="Next branch" run={() => switchFork(sessionId, id, 'next')} />}
        {branches > 0 && <Action name="Delete branch" run={() => deleteFork(sessionId, id)} />}
      </div>
    </article>
  )
})
MessageRow.displayName = 'MessageRow'

/** Line by line, so that a long reply which grows is drawn only at its end. */
function Text({ text }: { text: string }) {
  // Splitting always gives at least one entry, so an empty message still draws one empty line.
  const lines = text.split('\n')
  // Every line but the last gets its line break back, so the text content of the element equals
  // the input: "a\nb" becomes "a\n" and "b". As text is added at the end, the earlier lines keep
  // both key and text, and memo skips them.
  return (
    <div data-text className="whitespace-pre-wrap break-words">
      {lines.map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a line is known by its place
        <Line key={index} text={index < lines.length - 1 ? `${line}\n` : line} />
      ))}
    </div>
  )
}

/**
 * The minimum height keeps an empty line as tall as a written one; without it blank lines would
 * collapse.
 */
const Line = memo(({ text }: { text: string }) => <p className="min-h-[1lh]">{text}</p>)
Line.displayName = 'Line'

/**
 * Calls the action without the click event, so a function passed in directly, such as requestStop,
 * gets no argument. Its result is dropped, and a promise is not waited for.
 */
function Action({ name, run }: { name: string; run: () => unknown }) {
  return (
    <button type="button" className="underline" onClick={() => void run()}>
      {name}
    </button>
  )
}

function describePart(part: Message['contentParts'][number]): string {
  switch (part.type) {
    case 'text':
      return part.text
    case 'reasoning':
      return `(${part.text})`
    case 'tool-call':
      return `[${part.toolName}: ${part.state}]`
    // Any other kind of part shows just its type in brackets, so a new kind needs no change here
    // to appear.
    default:
      return `[${part.type}]`
  }
}
