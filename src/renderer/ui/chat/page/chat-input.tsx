/*
 * Ties the message box to one chat: sending, choosing a model and stopping a reply all act on the
 * `sessionId` from the props. The box itself is drawn inside an error boundary, so a failure while
 * rendering it does not take the rest of the page down.
 */
import { useCallback } from 'react'
import { useGenerationStop } from '../../../engine/replies/stop/use-stop-operation'
import { submitNewUserMessage } from '../../../engine/sending/send-message'
import { rendererApplication } from '../../../platform/application'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { InputBox, type InputBoxProps } from '../input/input-box'
import type { SubmitPayload } from '../input/use-send-draft'
import { runAction } from '../message/message-actions/run-action'

interface ChatInputProps
  extends Pick<InputBoxProps, 'sessionId' | 'sessionType' | 'model' | 'lockState' | 'onViewCompactionSummary'> {
  /** A message is about to come into the chat. */
  onSend?: () => void
}

/** The message box of a chat, which may still be on its way. Mount one for each: `key={sessionId}`. */
export function ChatInput({ onSend, ...props }: ChatInputProps) {
  const { sessionId } = props
  const { requestStop, status } = useGenerationStop(sessionId)
  const onSubmit = useCallback(
    async ({ constructedMessage, needGenerating, onUserMessageReady }: SubmitPayload) => {
      // Called before the message is submitted, so the page can prepare for it; it does not mean
      // that sending succeeded.
      onSend?.()
      await submitNewUserMessage(sessionId, { newUserMsg: constructedMessage, needGenerating, onUserMessageReady })
    },
    [sessionId, onSend],
  )
  const onSelectModel = useCallback(
    (provider: string, modelId: string) => {
      // `runAction` only wraps the work and returns a function, which is why it is called below.
      // The update spreads the chat and its settings, so only the provider and the model change.
      // They are set together, since a model id belongs to its provider.
      const choose = runAction(() =>
        rendererApplication.sessions.updateSession(sessionId, chat => ({
          ...chat,
          settings: { ...chat.settings, provider, modelId },
        })),
      )
      choose()
    },
    [sessionId],
  )
  return (
    <ErrorBoundary name="session-inputbox">
      <InputBox
        {...props}
        onSelectModel={onSelectModel}
        onSubmit={onSubmit}
        onStopGenerating={requestStop}
        stopGenerationStatus={status}
      />
    </ErrorBoundary>
  )
}
