/*
 * Shows the dialog that makes a copilot or changes an existing one. Texts and picked pictures all
 * pass through edit into one draft, which save trims, checks and gives to onSave before it applies
 * the choice about memory. The opener gets the saved copilot as answer, or undefined after a
 * cancel. When saving fails, the dialog stays open with the draft as it was.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Switch, TextInput } from '@mantine/core'
import { isEqual } from 'es-toolkit'
import { useRef, useState } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import { disableCopilotMemory, enableCopilotMemory, useCopilotMemory } from '../../../agent/copilots/copilot-memory'
import { useTranslate } from '../../../locales/translate'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { getLogger } from '../../../platform/logging/logger'
import { tellUnsaved } from '../../../platform/ui-state/toasts'
import { CopilotFace } from '../../chat/home/copilot-face'
import { EditDialog } from '../../render/components/dialogs/edit-dialog'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { GrowingTextarea } from '../../render/components/growing-textarea'
import { usePickedPicture } from '../../render/stored-images/use-picked-picture'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { BackgroundPreview } from '../../settings/controls/background-preview'
import { PictureField } from '../../settings/controls/picture-field'
import { CopilotMemoriesList } from './copilot-memories-list'
import type { CopilotSettingsProperties } from './register-copilot-settings'

/**
 * The maxLength of the field holds back only what people enter, so a stored prompt that is already
 * longer is caught by the check in save.
 */
const COPILOT_PROMPT_MAX_CHARS = 40_000

const log = getLogger('copilot-settings')

/** Makes a copilot, or changes one. */
export const CopilotSettings = createFreshDialog(({ copilot, mode = 'create', onSave }: CopilotSettingsProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  // Kept in state so that a new copilot draws its id only once: the keys of its pictures contain
  // the id before anything is saved. It is also what the draft is compared with to find unsaved
  // changes.
  const [before] = useState<Copilot>(
    () => copilot ?? { id: crypto.randomUUID(), name: '', prompt: '', description: '' },
  )
  const [edited, setEdited] = useState(before)
  const [errors, setErrors] = useState<{ name?: string; prompt?: string }>({})
  const [isSaving, setSaving] = useState(false)
  // Takes the id from the properties, not from the draft: undefined marks a new copilot, whose
  // switch needs no stored value.
  const memory = useMemorySwitch(copilot?.id)
  const nameField = useRef<HTMLInputElement>(null)
  const promptField = useRef<HTMLTextAreaElement>(null)

  const edit = (changed: Partial<Copilot>) => {
    // Builds on the latest draft, because a picture may finish storing while people go on typing.
    // Spreading an older draft would drop one of the two changes.
    setEdited(latest => ({ ...latest, ...changed }))
    // Clears only the fault of a field that was touched. The presence of the key counts, so an
    // emptied name clears its fault too, while a new icon leaves both as they are.
    setErrors(({ name, prompt }) => ({
      name: 'name' in changed ? undefined : name,
      prompt: 'prompt' in changed ? undefined : prompt,
    }))
  }
  const icon = usePickedPicture(`copilot-icon:${edited.id}`, storageKey =>
    edit({ avatar: { type: 'storage-key', storageKey } }),
  )
  const background = usePickedPicture(`copilot-bg:${edited.id}`, storageKey =>
    edit({ backgroundImage: { type: 'storage-key', storageKey } }),
  )
  // Without an argument the answer is undefined, which tells the opener that nothing was saved.
  const close = (saved?: Copilot) => {
    modal.resolve(saved)
    void modal.hide()
  }
  const save = async () => {
    const now = Date.now()
    const name = edited.name.trim()
    const prompt = edited.prompt.trim()
    // Checks the trimmed texts, so blanks alone count as empty. A prompt of exactly 40000
    // characters passes, one of 40001 doesn't.
    const faults = {
      name: name ? undefined : t('cannot be empty'),
      prompt: !prompt
        ? t('cannot be empty')
        : prompt.length > COPILOT_PROMPT_MAX_CHARS
          ? t('Prompt cannot exceed {{max}} characters', { max: COPILOT_PROMPT_MAX_CHARS })
          : undefined,
    }
    setErrors(faults)
    if (faults.name || faults.prompt) {
      // With two faults the name goes first, as it does in the dialog.
      const field = faults.name ? nameField : promptField
      field.current?.focus()
      return
    }
    // The order matters. The draft follows createdAt, so a copilot made at 5 keeps 5 and only a
    // new one gets the current time. The trimmed texts and updatedAt come after the draft and
    // replace what it holds.
    const saved = { createdAt: now, ...edited, name, prompt, description: edited.description?.trim(), updatedAt: now }
    setSaving(true)
    try {
      await onSave(saved)
      // Runs only after onSave succeeded, so a copilot that couldn't be stored leaves memory
      // untouched. If this step fails, the next press calls onSave again with the same id, which
      // onSave has to accept.
      await (memory.isOn ? enableCopilotMemory({ id: saved.id, name }) : disableCopilotMemory(saved.id))
    } catch (error) {
      log.error('A copilot could not be saved:', error)
      tellUnsaved()
      // Only a failure releases the button. After a success it keeps loading until the dialog is
      // gone, so nobody saves twice.
      setSaving(false)
      return
    }
    trackingEvent(mode === 'edit' ? 'edit_copilot' : 'create_copilot')
    close(saved)
  }
  // Saving waits for the memory state, since undefined would be taken for off, and for pictures in
  // progress, since their keys enter the draft only once they are stored.
  const isReady = memory.isOn !== undefined && !icon.isStoring && !background.isStoring
  return (
    <EditDialog
      title={t('Copilot Settings')}
      onCancel={() => close()}
      onlyButtonsClose={isSaving || memory.isChanged || !isEqual(edited, before)}
      cancelText={t('cancel')}
      className="gap-5"
      actions={
        <Button disabled={!isReady} loading={isSaving} onClick={() => void save()}>
          {t('save')}
        </Button>
      }
    >
      <TextInput
        ref={nameField}
        label={t('Title')}
        placeholder={t('Title')}
        required
        dir="auto"
        data-autofocus={!isSmall || undefined}
        error={errors.name}
        value={edited.name}
        onChange={event => edit({ name: event.currentTarget.value })}
      />
      <div className="flex flex-wrap gap-x-10 gap-y-5">
        <PictureField label={t('Icon')} picked={icon}>
          <CopilotFace {...edited} className="size-14 text-xl" />
        </PictureField>
        <PictureField label={t('Set Background Image')} picked={background}>
          <BackgroundPreview source={edited.backgroundImage} />
        </PictureField>
      </div>
      <GrowingTextarea
        label={t('Description')}
        dir="auto"
        minRows={3}
        maxRows={5}
        value={edited.description ?? ''}
        onChange={event => edit({ description: event.currentTarget.value })}
      />
      <GrowingTextarea
        ref={promptField}
        label={t('Prompt Content')}
        placeholder={t('Copilot Prompt Demo')}
        required
        dir="auto"
        minRows={5}
        maxRows={10}
        maxLength={COPILOT_PROMPT_MAX_CHARS}
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        description={t('{{count}} / {{max}} characters', {
          count: edited.prompt.length,
          max: COPILOT_PROMPT_MAX_CHARS,
        })}
        error={errors.prompt}
        value={edited.prompt}
        onChange={event => edit({ prompt: event.currentTarget.value })}
      />
      <Switch
        label={t('Copilot Memory')}
        description={t('All chats with this Copilot use its shared memory when on, or follow Global Memory when off.')}
        disabled={memory.isOn === undefined}
        checked={memory.isOn ?? false}
        onChange={event => memory.set(event.currentTarget.checked)}
      />
      {mode === 'edit' && <CopilotMemoriesList copilotId={edited.id} />}
    </EditDialog>
  )
})

/** Undefined until it is known whether an existing copilot remembers for itself. */
function useMemorySwitch(copilotId: string | undefined) {
  const { isEnabled } = useCopilotMemory()
  // Stays undefined until somebody uses the switch, so that a stored value which arrives late
  // still shows.
  const [chosen, setChosen] = useState<boolean>()
  const stored = copilotId === undefined ? false : isEnabled(copilotId)
  // A choice wins over the stored value but counts as a change only while they differ: with true
  // stored, choosing false is a change, and choosing true again is none.
  return { isOn: chosen ?? stored, isChanged: chosen !== undefined && chosen !== stored, set: setChosen }
}
