/*
 * Lets people edit a copy of one chat's settings in a dialog and applies the changes only on Save.
 * Each part keeps its change in a state of its own, and what is shown is that change laid over the
 * chat as it was when the dialog opened. On Save the changes are gathered into one `ChatEdits`,
 * which is used twice: on the opened chat for the answer to the opener, and on the latest stored
 * chat for the write. The dialog closes before the write ends, so failures are told in a toast.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Textarea, TextInput } from '@mantine/core'
import { useEffect, useState } from 'react'
import { isChatSession, type Session } from '../../../../shared/session/session'
import { getMessageText } from '../../../core/session/message-text'
import { SessionNotFoundError } from '../../../core/session/session-errors'
import { isActionAvailableInMode, resolveSessionMode } from '../../../engine/actions/session-mode'
import { getSessionAgentModeEntry } from '../../../engine/actions/work-mode-entry'
import { translate, useTranslate } from '../../../locales/translate'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { rendererApplication } from '../../../platform/application'
import { getLogger } from '../../../platform/logging/logger'
import { tellUnsaved, toastActions } from '../../../platform/ui-state/toasts'
import { confirmDiscard } from '../../render/components/dialogs/confirm-discard'
import { EditDialog } from '../../render/components/dialogs/edit-dialog'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { usePickedPicture } from '../../render/stored-images/use-picked-picture'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { TestId } from '../../test-ids'
import { BackgroundPreview } from '../controls/background-preview'
import { PictureField } from '../controls/picture-field'
import { AssistantPicture } from './assistant-picture'
import { ChatConfig } from './chat-config'
import { applySessionEdits, type ChatEdits, settingsReset } from './chat-edits'

/**
 * The chat is taken as it is at opening. Changes made to the stored chat afterwards do not show in
 * the dialog, but the write keeps them.
 */
export interface ChatSettingsProperties {
  session: Session
  /** For a chat that is not stored yet: whoever asks gets it back with the changes. */
  disableAutoSave?: boolean
}

const log = getLogger('session-settings')

/** The assistant's picture, the name, the instructions, the model's settings and the background of one chat. */
export const ChatSettings = createFreshDialog(({ session, disableAutoSave = false }: ChatSettingsProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  // The first system message supplies the text and, on Save, the id by which its thread is found
  // again.
  const instructions = session.messages.find(({ role }) => role === 'system')
  const storedText = instructions ? getMessageText(instructions) : ''
  const [name, setName] = useState(session.name)
  const [text, setText] = useState(storedText)
  // Holds only the fields changed so far, and undefined until there is one. Reset replaces the
  // whole value with `settingsReset`, so earlier changes to the cleared fields go too. Its
  // undefined values then cover the chat's own: a stored temperature of 1 is shown as not set.
  const [settings, setSettings] = useState<ChatEdits['settings']>()
  // Undefined means untouched, while an object without a key means that the picture was removed. A
  // bare key could not tell the two apart.
  const [assistantPicture, setAssistantPicture] = useState<ChatEdits['assistantPicture']>()
  // Called with a key after a pick and without one by the remove button, which records a removal.
  const choosePicture = (storageKey?: string) => setAssistantPicture({ storageKey })
  // The tag and the chat's id become part of the storage key, so it tells which chat the picture
  // belongs to and what it is for.
  const picked = usePickedPicture(`assistant-avatar:${session.id}`, choosePicture, Number.POSITIVE_INFINITY)
  const [background, setBackground] = useState<ChatEdits['background']>()
  const pickedBackground = usePickedPicture(`session-bg:${session.id}`, storageKey =>
    setBackground({ source: { type: 'storage-key', storageKey } }),
  )
  // Asks whether there is a change, not whether it has a source. With `background.source ??
  // session.backgroundImage` a removed picture would come back into view.
  const backgroundImage = background ? background.source : session.backgroundImage
  // The empty list of dependencies keeps this to the opening of the dialog; without it every typed
  // letter would send the event again.
  useEffect(() => trackingEvent('chat_config_window'), [])

  // Gives the opener its answer and hides the dialog. Without a chat the answer is undefined,
  // which is how the opener tells cancelling from saving.
  const close = (edited?: Session) => {
    modal.resolve(edited)
    void modal.hide()
  }
  // Spaces around the text do not count as a change on either side, so adding a line break at the
  // end neither brings up the question on closing nor changes the message.
  const hasOtherInstructions = text.trim() !== storedText.trim()
  const cancel = async () => {
    // People are asked only about instructions. Other changes, such as a new name, are dropped
    // without a question.
    if (!hasOtherInstructions || (await confirmDiscard())) close()
  }
  // Turns the states into edits, leaving a part undefined where nothing changed. An empty name or
  // the same one is left out, so a chat cannot lose its name here.
  const save = () => {
    const edits: ChatEdits = { settings, assistantPicture, background }
    if (name.trim() && name.trim() !== session.name) edits.name = name.trim()
    // An empty text removes the instructions. Without an earlier message the id is undefined, and
    // a text then becomes a new first message.
    if (hasOtherInstructions) edits.instructions = { text: text.trim(), messageId: instructions?.id }
    // The answer is built from the chat as it was opened, so it may lack what came in meanwhile.
    // The stored chat gets the same edits on its latest state through `store`.
    close(applySessionEdits(session, edits))
    if (!disableAutoSave) void store(session.id, edits)
  }
  // Decides whether the instructions can be edited or a note takes their place. In the second case
  // the text stays as stored, so Save leaves the instructions alone.
  const mode = resolveSessionMode(getSessionAgentModeEntry(session.id, session).value)
  return (
    <EditDialog
      title={t('Conversation Settings')}
      onCancel={cancel}
      className="gap-5"
      actions={
        <Button
          data-testid={TestId.settings.sessionSave}
          disabled={picked.isStoring || pickedBackground.isStoring}
          onClick={save}
        >
          {t('Save')}
        </Button>
      }
    >
      <AssistantPicture
        face={{
          avatarKey: assistantPicture ? assistantPicture.storageKey : session.assistantAvatarKey,
          picUrl: session.picUrl,
          sessionType: session.type,
        }}
        picked={picked}
        onRemove={() => choosePicture()}
      />
      <TextInput
        label={t('Name')}
        placeholder={t('Name')}
        dir="auto"
        data-autofocus={!isSmall || undefined}
        data-testid={TestId.settings.sessionName}
        value={name}
        onChange={event => setName(event.currentTarget.value)}
      />
      {isChatSession(session) && (
        <>
          {isActionAvailableInMode('session-system-prompt', mode) ? (
            <Textarea
              label={t('Instruction (System Prompt)')}
              placeholder={t('Copilot Prompt Demo')}
              autosize
              minRows={2}
              maxRows={12}
              data-testid={TestId.settings.sessionPrompt}
              value={text}
              onChange={event => setText(event.currentTarget.value)}
            />
          ) : (
            <div>
              <p className="font-medium">{t('Instruction (System Prompt)')}</p>
              <p className="text-tint-secondary">
                {t(
                  'Work Mode does not use conversation system prompts. To use a custom prompt, create a Copilot and set its prompt.',
                )}
              </p>
            </div>
          )}
          <section className="flex flex-col gap-3">
            <div className="flex items-center justify-between gap-2">
              <h3 className="font-semibold">{t('Specific model settings')}</h3>
              <Button
                className="shrink-0"
                size="compact-sm"
                variant="subtle"
                onClick={() => setSettings(settingsReset)}
              >
                {t('Reset')}
              </Button>
            </div>
            <ChatConfig
              settings={{ ...session.settings, ...settings }}
              onSettingsChange={changed => setSettings(before => ({ ...before, ...changed }))}
            />
          </section>
        </>
      )}
      <section className="flex flex-col gap-3">
        <h3 className="font-semibold">{t('Background Settings')}</h3>
        <PictureField
          label={t('Background Image')}
          help={t('Support jpg or png file smaller than 5MB. Overrides global background when set.')}
          picked={pickedBackground}
          onRemove={backgroundImage && (() => setBackground({ source: undefined }))}
        >
          <BackgroundPreview source={backgroundImage} />
        </PictureField>
      </section>
    </EditDialog>
  )
})

/** The dialog has closed by now, so a failure is told with a way to try again. */
async function store(sessionId: string, edits: ChatEdits): Promise<void> {
  const options = { preserveCachedGeneratingMessages: true }
  try {
    // Passed as a function so that the edits are applied to the chat as it is at the time of
    // writing. Messages or names that arrived while the dialog was open stay as they are.
    const change = (session: Session) => applySessionEdits(session, edits)
    await rendererApplication.sessions.updateSessionWithMessages(sessionId, change, options)
  } catch (error) {
    log.error('The settings of the chat could not be saved:', error)
    // A chat that is gone cannot be saved by trying again, so this message comes without a retry.
    if (error instanceof SessionNotFoundError) {
      toastActions.add(translate('Conversation not found'))
      return
    }
    // The retry runs this same function with the same edits, so a second failure is told in the
    // same way and can be tried once more.
    tellUnsaved({ label: translate('Retry'), onClick: () => store(sessionId, edits) })
  }
}
