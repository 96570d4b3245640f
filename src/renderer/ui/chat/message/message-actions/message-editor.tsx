/*
 * The dialog that edits a message: its role and each of its visible texts. What is typed is kept
 * apart from the texts that were shown, and only the differences form the edit. On saving, the
 * message is fetched again and checked, the dialog closes, and the edit is applied to the stored
 * message, so that whatever else changed in it meanwhile is kept. Saving with a resend takes the
 * same way but hands the edited message on for a new reply.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Textarea } from '@mantine/core'
import { type KeyboardEvent, useState } from 'react'
import type { Message } from '../../../../../shared/session/message'
import { bringsTextOfOthers } from '../../../../core/session/added-text'
import { applyMessageEdit, type MessageEdit } from '../../../../core/session/edit-message'
import { findMessage } from '../../../../core/session/lookup'
import { countAnew, isVisibleTextPart } from '../../../../core/session/message-text'
import { guardSessionAction } from '../../../../engine/conversation/session-guard'
import { saveAndResendMessage } from '../../../../engine/sending/save-and-resend'
import { translate, useTranslate } from '../../../../locales/translate'
import { rendererApplication } from '../../../../platform/application'
import { getLogger } from '../../../../platform/logging/logger'
import { tellUnsavedText, toastActions } from '../../../../platform/ui-state/toasts'
import { confirmDiscard } from '../../../render/components/dialogs/confirm-discard'
import { registerDialog } from '../../../render/components/dialogs/dialogs'
import { EditDialog } from '../../../render/components/dialogs/edit-dialog'
import { createFreshDialog } from '../../../render/components/dialogs/fresh-dialog'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { moveBetweenFields, placeCaretAtEnd } from './move-between-fields'
import { RoleMenu } from './role-menu'
import { runAction } from './run-action'

interface MessageEditorProperties {
  sessionId: string
  msg: Message
  hideSaveAndResend?: boolean
  /** The edit can't be saved without a new reply. */
  resendOnly?: boolean
  /** All other texts belong to the tool calls between them. */
  lastOutputTextOnly?: boolean
}

/**
 * Lets openDialog check the properties given under this name. The registration below takes place
 * on import, so whoever opens the dialog has to import this module.
 */
declare module '../../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'message-edit': { properties: MessageEditorProperties; answer: undefined }
  }
}

const log = getLogger('message-editor')
const NOTICE_MILLISECONDS = 2500

/** Changes who said a message, and each of its texts. Pictures, thoughts and tool calls between them stay. */
const MessageEditor = createFreshDialog((properties: MessageEditorProperties) => {
  const { sessionId, msg, hideSaveAndResend = false, resendOnly = false, lastOutputTextOnly = false } = properties
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  const [role, setRole] = useState(msg.role)
  // Fixed when the editor opens. A place is the index among the visible texts, not among all
  // parts: text, tool call, text gives the places 0 and 1.
  const [shown] = useState(() => msg.contentParts.filter(isVisibleTextPart).map(({ text }) => text))
  // Holds only the fields that were typed in; the others fall back to the shown text.
  const [typed, setTyped] = useState<MessageEdit['texts']>(new Map())
  const [isToldByOthers, setToldByOthers] = useState(false)
  // An edit that needs a new reply offers the resend even where it should be hidden, or there
  // would be no way to save.
  const canResend = resendOnly || !hideSaveAndResend

  // At least 0, so that a message without any text still gets one empty field.
  const lastPlace = Math.max(0, shown.length - 1)
  const places = lastOutputTextOnly ? [lastPlace] : Array.from({ length: lastPlace + 1 }, (_, place) => place)
  // A text that was changed and then typed back to what it was drops out here.
  const edit: MessageEdit = {
    role,
    texts: new Map([...typed].filter(([place, text]) => text !== (shown[place] ?? ''))),
    isToldByOthers,
  }
  const type = (place: number, text: string) => {
    // Compares with the text just before this change. Once set, the mark stays, even if the text
    // is deleted again.
    if (bringsTextOfOthers(typed.get(place) ?? shown[place] ?? '', text)) setToldByOthers(true)
    setTyped(before => new Map(before).set(place, text))
  }
  // The mark for others' text doesn't count by itself: with nothing else changed, there is nothing
  // to save.
  const isChanged = role !== msg.role || edit.texts.size > 0

  const leave = () => {
    modal.resolve()
    void modal.hide()
  }
  const cancel = async () => {
    if (!isChanged || (await confirmDiscard())) leave()
  }
  const save = async () => {
    // Checked while the dialog is still open: if the action is refused, the editor stays and so
    // does the typed text.
    if (!(await findEditable(sessionId, msg.id, 'edit-message', leave))) return
    leave()
    if (isChanged) await storeEdit(sessionId, msg.id, edit)
  }
  const saveAndResend = async () => {
    const stored = await findEditable(sessionId, msg.id, 'save-and-resend', leave)
    if (!stored) return
    leave()
    // Built from the stored message and not from msg, which may be out of date by now.
    runAction(() => saveAndResendMessage(sessionId, applyMessageEdit(stored, edit)))()
  }
  const handleKey = (event: KeyboardEvent<HTMLTextAreaElement>) => {
    // While an input method is composing, Enter and the arrows belong to it.
    if (event.nativeEvent.isComposing) return
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return moveBetweenFields(event)
    event.preventDefault()
    // With Ctrl or Cmd, Enter saves and Shift+Enter resends. Where only a resend is possible both
    // do that, and where none is, Shift+Enter does nothing.
    if (event.shiftKey ? canResend : resendOnly) void saveAndResend()
    else if (!event.shiftKey) void save()
  }
  return (
    <EditDialog
      title={t('Edit')}
      onCancel={cancel}
      cancelText={t('Cancel')}
      className="gap-3"
      actions={
        <>
          {canResend && (
            <Button variant={resendOnly ? 'filled' : 'light'} onClick={saveAndResend}>
              {t('Save & Resend')}
            </Button>
          )}
          {!resendOnly && <Button onClick={save}>{t('Save')}</Button>}
        </>
      }
    >
      <RoleMenu role={role} onChange={resendOnly || lastOutputTextOnly ? undefined : setRole} />
      {places.map(place => (
        <Textarea
          key={place}
          ref={placeCaretAtEnd}
          aria-label={t('Edit')}
          placeholder="prompt"
          autosize
          minRows={places.length === 1 ? 5 : 1}
          maxRows={15}
          data-autofocus={(!isSmall && place === places[0]) || undefined}
          value={typed.get(place) ?? shown[place] ?? ''}
          onChange={event => type(place, event.currentTarget.value)}
          onKeyDown={handleKey}
        />
      ))}
    </EditDialog>
  )
})

registerDialog('message-edit', MessageEditor)

/** The message as it is stored now, when it is at rest; otherwise says why not. The editor of a deleted one closes. */
async function findEditable(
  sessionId: string,
  messageId: string,
  action: 'edit-message' | 'save-and-resend',
  close: () => void,
): Promise<Message | undefined> {
  // A missing session ends like a missing message: with the notice and a closed editor.
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  const stored = session && findMessage(session, messageId)
  if (stored) {
    // Asks whether the stored message is generating, as that may have changed since the editor
    // opened.
    const isAllowed = await guardSessionAction(sessionId, action, { messageGenerating: stored.generating })
    return isAllowed ? stored : undefined
  }
  toastActions.add(translate('This message has been deleted'), NOTICE_MILLISECONDS)
  close()
  return undefined
}

async function storeEdit(sessionId: string, messageId: string, edit: MessageEdit): Promise<void> {
  try {
    // The edit is applied inside the update, to the message as it is at that moment. The counts
    // are spread after the edited message so that they replace the old ones.
    await rendererApplication.sessions.updateMessage(sessionId, messageId, stored => {
      const edited = applyMessageEdit(stored, edit)
      return { ...edited, ...countAnew(edited), timestamp: Date.now() }
    })
  } catch (error) {
    log.error('The edited message could not be saved:', error)
    // The dialog has already closed, so the typed texts would be lost if they weren't handed on
    // here.
    tellUnsavedText([...edit.texts.values()].join('\n'))
  }
}
