// A small editor: the last text of a message. One for every part and for the role takes its place later.
import NiceModal, { useModal } from '@ebay/nice-modal-react'
import { Button, Textarea } from '@mantine/core'
import { type KeyboardEvent, useState } from 'react'
import type { Message, MessageContentPart } from '../../../../shared/session/message'
import { findMessage } from '../../../core/session/lookup'
import { getVisibleTextPartIndexes } from '../../../core/session/message-text'
import { modifyMessage } from '../../../engine/messages/change-messages'
import { saveAndResendMessage } from '../../../engine/messages/save-and-resend'
import { guardSessionAction } from '../../../engine/messages/session-guard'
import { translate, useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { toastActions, UNTIL_USED } from '../../../platform/ui-state/toasts'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { openDialog, registerDialog } from '../../render/components/dialogs/dialogs'

/**
 * The two flags choose the buttons: by default both Save and Save & Resend, with hideSaveAndResend
 * only Save, with resendOnly only Save & Resend. If both are set, resendOnly wins.
 */
interface MessageEditorProperties {
  sessionId: string
  msg: Message
  hideSaveAndResend?: boolean
  /** The edit can't be saved without a new reply. */
  resendOnly?: boolean
}

/**
 * Adds this dialog to the shared type, under the same key it is registered with below. The answer
 * is undefined because the editor stores the change itself.
 */
declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    'message-edit': { properties: MessageEditorProperties; answer: undefined }
  }
}

const log = getLogger('message-editor')
const NOTICE_MILLISECONDS = 2500
/** Long enough to copy a text that stands nowhere else. */

export const MessageEditor = NiceModal.create((properties: MessageEditorProperties) => (
  <Editor key={properties.msg.id} {...properties} />
))

registerDialog('message-edit', MessageEditor)

/**
 * Keeps a draft of the text and builds the edited message from it on each render. Storing goes
 * through canBeStored first, since the message may have changed or gone while the dialog was open.
 */
function Editor({ sessionId, msg, hideSaveAndResend = false, resendOnly = false }: MessageEditorProperties) {
  const t = useTranslate()
  const modal = useModal()
  // Read once, when the editor mounts. Another message gets another key above, and with it a fresh
  // draft.
  const [text, setText] = useState(() => getEditedText(msg.contentParts))
  const canResend = resendOnly || !hideSaveAndResend
  const edited = { ...msg, contentParts: withEditedText(msg.contentParts, text) }

  // Resolving answers whoever opened the dialog; hiding only starts the transition, and the modal
  // is removed when that has ended.
  const leave = () => {
    modal.resolve()
    void modal.hide()
  }
  const cancel = async () => {
    // Comparing by reference is enough, as withEditedText returns the same array for an unchanged
    // text. Typing a word and deleting it again therefore asks nothing.
    if (edited.contentParts === msg.contentParts || (await confirmDiscard())) leave()
  }
  const save = async () => {
    // Checked while the dialog is still open, so a refusal leaves the draft in place for another
    // try.
    if (!(await canBeStored(sessionId, msg.id, 'edit-message', leave))) return
    leave()
    // The dialog is already closed when this fails, so the text is handed on to the notice.
    modifyMessage(sessionId, edited, { refreshCounting: true }).catch(error => keepInNotice(error, text))
  }
  const saveAndResend = async () => {
    if (!(await canBeStored(sessionId, msg.id, 'save-and-resend', leave))) return
    leave()
    await saveAndResendMessage(sessionId, edited)
  }
  const handleKey = (event: KeyboardEvent) => {
    // While an input method is composing, Enter confirms the characters and must not send
    // anything.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || event.nativeEvent.isComposing) return
    event.preventDefault()
    // Ctrl or Cmd with Enter saves, and with Shift it saves and resends. With resendOnly both
    // resend; where resending is hidden, the one with Shift does nothing.
    if (event.shiftKey ? canResend : resendOnly) void saveAndResend()
    else if (!event.shiftKey) void save()
  }
  return (
    // Gone for good once it has closed: the next one starts with the text of its message.
    <AdaptiveModal
      opened={modal.visible}
      onClose={cancel}
      onExitTransitionEnd={modal.remove}
      size="lg"
      title={t('Edit')}
    >
      <Textarea
        aria-label={t('Edit')}
        autosize
        minRows={5}
        maxRows={15}
        data-autofocus
        value={text}
        onChange={event => setText(event.currentTarget.value)}
        onKeyDown={handleKey}
      />
      <AdaptiveModal.Actions>
        <AdaptiveModal.CloseButton onClick={cancel}>{t('Cancel')}</AdaptiveModal.CloseButton>
        {canResend && (
          <Button variant={resendOnly ? 'filled' : 'light'} onClick={saveAndResend}>
            {t('Save & Resend')}
          </Button>
        )}
        {!resendOnly && <Button onClick={save}>{t('Save')}</Button>}
      </AdaptiveModal.Actions>
    </AdaptiveModal>
  )
}

/**
 * Takes the last visible text. Without one, the index -1 finds no part and the editor starts
 * empty.
 */
function getEditedText(parts: readonly MessageContentPart[]): string {
  const part = parts[getVisibleTextPartIndexes(parts).at(-1) ?? -1]
  return part?.type === 'text' ? part.text : ''
}

/** The parts themselves when nothing changes. */
function withEditedText(parts: MessageContentPart[], text: string): MessageContentPart[] {
  // This also covers a message without text whose field stays empty: no empty part is added.
  if (text === getEditedText(parts)) return parts
  const index = getVisibleTextPartIndexes(parts).at(-1)
  // Both ways make a new array, so the message that was passed in stays as it was. With visible
  // texts at 0 and 2, only the part at 2 is replaced.
  return index === undefined ? [...parts, { type: 'text', text }] : parts.with(index, { type: 'text', text })
}

/** Whether the message is still there and at rest; says why not. The editor of a deleted message closes. */
async function canBeStored(
  sessionId: string,
  messageId: string,
  action: 'edit-message' | 'save-and-resend',
  close: () => void,
): Promise<boolean> {
  // Reads the session anew, because the message given to the editor is as old as the dialog.
  const session = await rendererApplication.sessionQueryBridge.getSession(sessionId)
  const stored = session && findMessage(session, messageId)
  if (stored) return guardSessionAction(sessionId, action, { messageGenerating: stored.generating })
  toastActions.add(translate('This message has been deleted'), NOTICE_MILLISECONDS)
  close()
  return false
}

async function confirmDiscard(): Promise<boolean> {
  const answer = await openDialog('confirm', {
    title: translate('Discard Changes?'),
    message: translate('You have unsaved changes. Exiting will discard these changes.'),
    confirmText: translate('Discard Changes'),
    cancelText: translate('Continue Editing'),
    danger: true,
  })
  return answer !== false
}

/**
 * The notice stays until it is used, as the draft is gone with its editor.
 */
function keepInNotice(error: unknown, text: string): void {
  log.error('The edited message could not be saved:', error)
  toastActions.add(translate('Your changes could not be saved.'), UNTIL_USED, {
    label: translate('Copy'),
    onClick: () => navigator.clipboard.writeText(text),
  })
}
