/*
 * Draws the greeting and the input box of a chat that does not exist yet. The session lives in
 * component state under the placeholder id NEW_SESSION, and choosing a model changes that state
 * alone. Submitting runs in a fixed order: creating the session yields the real id, which moving
 * the draft, switching to the session and sending the message all need.
 */
import { useCallback, useState } from 'react'
import type { Session } from '../../../../shared/session/session'
import { switchCurrentSession } from '../../../engine/actions/current-session'
import { submitNewUserMessage } from '../../../engine/messages/send-message'
import { initEmptyChatSession } from '../../../engine/sessions/new-session'
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { NEW_SESSION } from '../../../platform/ui-state/ui-store'
import { moveDraft } from '../../chat/input/drafts'
import { InputBox, type SubmitPayload } from '../../chat/input/input-box'
import { Page } from '../frame/page'

/** Where a chat begins. Nothing is stored before the first message. */
export function HomePage() {
  const t = useTranslate()
  // The function form builds the session for the first render, so later renders keep the same
  // draft.
  const [draft, setDraft] = useState<Session>(() => ({ ...initEmptyChatSession(), id: NEW_SESSION }))
  const { provider, modelId } = draft.settings ?? {}

  // Updates from the previous draft, so the callback needs no dependencies and the other settings
  // survive.
  const onSelectModel = useCallback((provider: string, modelId: string) => {
    setDraft(draft => ({ ...draft, settings: { ...draft.settings, provider, modelId } }))
  }, [])

  const onSubmit = async ({ constructedMessage, needGenerating, onUserMessageReady }: SubmitPayload) => {
    // The placeholder id must not reach the stored record; createSession returns the id used from
    // here on.
    const { id: _, ...record } = draft
    const session = await rendererApplication.sessions.createSession(record)
    moveDraft(NEW_SESSION, session.id)
    switchCurrentSession(session.id)
    await submitNewUserMessage(session.id, { newUserMsg: constructedMessage, needGenerating, onUserMessageReady })
  }

  return (
    <Page>
      <div className="flex h-full flex-col">
        <div className="grid min-h-0 flex-1 place-content-center overflow-y-auto text-center text-lg">
          {t('What can I help you with today?')}
        </div>
        <InputBox
          sessionId={NEW_SESSION}
          model={provider && modelId ? { provider, modelId } : undefined}
          onSelectModel={onSelectModel}
          onSubmit={onSubmit}
        />
      </div>
    </Page>
  )
}
