/*
 * Provides the dialog that renames a thread, and registers it when the module is loaded. The field
 * shows the stored name until something is typed; submitting saves and then closes, and cancelling
 * goes through the same closing. Closing settles the dialog and starts to hide it, and only the
 * end of the transition removes it.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, TextInput } from '@mantine/core'
import { type FormEvent, useState } from 'react'
import { getThread } from '../../../../core/session/threads'
import { editThread } from '../../../../engine/actions/threads'
import { useTranslate } from '../../../../locales/translate'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { AdaptiveModal } from '../../../render/components/adaptive-modal'
import { registerDialog, removeDialog } from '../../../render/components/dialogs/dialogs'
import { createFreshDialog } from '../../../render/components/dialogs/fresh-dialog'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { runAction } from '../../message/message-actions/run-action'

interface ThreadNameEditProperties {
  sessionId: string
  threadId: string
}

/**
 * Adds to the types only, so that the name of the dialog is tied to its properties. Closing passes
 * no value, hence the undefined answer.
 */
declare module '../../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'thread-name-edit': { properties: ThreadNameEditProperties; answer: undefined }
  }
}

export const ThreadNameEdit = createFreshDialog(({ sessionId, threadId }: ThreadNameEditProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  const name = useSessionPart(sessionId, session => getThread(session, threadId)?.name) ?? ''
  // Undefined until the first change, unlike an empty string, which means that the field was
  // cleared.
  const [typed, setTyped] = useState<string>()

  const close = () => {
    modal.resolve()
    void modal.hide()
  }
  const save = runAction(async () => {
    // '  Plan ' is saved as 'Plan'; blanks alone trim to an empty string and keep the old name. If
    // saving throws, `close` isn't reached and the dialog stays open.
    await editThread(sessionId, threadId, { name: typed?.trim() || name })
    close()
  })
  const submit = (event: FormEvent) => {
    // Keeps the browser from sending the form itself and loading the page anew.
    event.preventDefault()
    save()
  }
  return (
    // Gone for good once it has closed: the next one starts with the name of its thread.
    <AdaptiveModal
      opened={modal.visible}
      onClose={close}
      onExitTransitionEnd={() => removeDialog(modal)}
      title={t('Edit Thread Name')}
    >
      <form onSubmit={submit}>
        <TextInput
          aria-label={t('Edit Thread Name')}
          placeholder="Thread Name"
          data-autofocus={!isSmall || undefined}
          value={typed ?? name}
          onFocus={event => event.currentTarget.select()}
          onChange={event => setTyped(event.currentTarget.value)}
        />
        <AdaptiveModal.Actions>
          <AdaptiveModal.CloseButton onClick={close} />
          <Button type="submit">{t('Save')}</Button>
        </AdaptiveModal.Actions>
      </form>
    </AdaptiveModal>
  )
})

// Runs on import, so a module that opens the dialog by name can import this one for that effect
// alone.
registerDialog('thread-name-edit', ThreadNameEdit)
