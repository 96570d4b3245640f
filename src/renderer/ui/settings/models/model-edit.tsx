/*
 * Lets people edit or add one model record of a provider, and answers the caller with the result.
 * All fields write into one draft, which leaves the dialog only through Save. A capability test
 * can run meanwhile and adds what it finds to the same draft, so changes are always merged into
 * the latest state. Every way out that the dialog handles goes through close, which stops the test
 * before it answers.
 */
import { useModal } from '@ebay/nice-modal-react'
import { Button, Checkbox, TextInput } from '@mantine/core'
import { isEqual } from 'es-toolkit'
import { useState } from 'react'
import type { ModelCapability, ModelType, ProviderModelInfo } from '../../../../shared/providers/provider-records'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveSelect } from '../../render/components/adaptive-select'
import { AppTooltip } from '../../render/components/app-tooltip'
import { registerDialog } from '../../render/components/dialogs/dialogs'
import { EditDialog } from '../../render/components/dialogs/edit-dialog'
import { createFreshDialog } from '../../render/components/dialogs/fresh-dialog'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { LazyNumberInput } from '../controls/lazy-number-input'
import { addFoundCapabilities, useCapabilityTest } from './use-capability-test'

interface ModelEditProperties {
  providerId: string
  /** Without one a new record is made. */
  model?: ProviderModelInfo
}

/**
 * Adds this dialog's name to the shared Dialogs interface, so that its properties and its answer
 * are typed under the same name that registerDialog uses at the end.
 */
declare module '../../render/components/dialogs/dialogs' {
  interface Dialogs {
    /** Answers the record as it was, with what the dialog shows in its place; undefined when nothing is saved. */
    'model-edit': { properties: ModelEditProperties; answer: ProviderModelInfo | undefined }
  }
}

/** What a provider's list says of one model. */
export const ModelEdit = createFreshDialog(({ providerId, model }: ModelEditProperties) => {
  const t = useTranslate()
  const modal = useModal()
  const isSmall = useIsSmallScreen()
  // Kept in state without a setter, so the starting point stays the same while the dialog is open,
  // even if the model property changes. The given model is spread last and wins over the defaults.
  // The draft is compared with this record: changing a nickname from A to B and back to A counts
  // as unedited again.
  const [before] = useState<ProviderModelInfo>({ type: 'chat', capabilities: [], modelId: '', ...model })
  const [edited, setEdited] = useState(before)
  const { state: test, start, stop } = useCapabilityTest()
  // Merges into the latest draft rather than the one of this render, so that two changes in a row,
  // or one beside a finished test, don't undo each other.
  const edit = (change: Partial<ProviderModelInfo>) => setEdited(latest => ({ ...latest, ...change }))
  // These defaults serve the display only. A record without a type is shown as chat, but edited
  // itself keeps the missing value, and that is what Save spreads into the answer.
  const { nickname = '', type = 'chat', capabilities = [], contextWindow, maxOutput } = edited
  // The field keeps showing what was typed, while testing and saving use this trimmed form. An ID
  // of nothing but blanks becomes empty and disables both buttons.
  const modelId = edited.modelId.trim()

  // Called without a record it answers undefined, which tells the caller that nothing was saved.
  // The promise is settled before the dialog hides, so the caller need not wait for the dialog to
  // disappear.
  const close = (saved?: ProviderModelInfo) => {
    stop()
    modal.resolve(saved)
    void modal.hide()
  }
  const runTest = async () => {
    const result = await start(providerId, modelId)
    // Without a result the draft stays as it is.
    if (!result) return
    // Takes the capabilities from the latest draft, not from when the test began: boxes that
    // people ticked while waiting are passed on together with the findings.
    setEdited(latest => ({ ...latest, capabilities: addFoundCapabilities(latest.capabilities ?? [], result) }))
  }
  // Also the way back from the select's value to a ModelType. A value that is not listed finds
  // nothing and sets the type to undefined, which is shown as chat.
  const types: { value: ModelType; label: string }[] = [
    { value: 'chat', label: t('Chat') },
    { value: 'image', label: t('Image') },
    { value: 'embedding', label: t('Embedding') },
    { value: 'rerank', label: t('Rerank') },
  ]
  // Offered for chat models only. Switching to another type hides the boxes but leaves the chosen
  // capabilities in the draft, so they are back when chat is chosen again.
  const abilities: { value: ModelCapability; label: string }[] = [
    { value: 'vision', label: t('Vision') },
    { value: 'reasoning', label: t('Reasoning') },
    { value: 'tool_use', label: t('Tool use') },
  ]
  // Once the draft differs, onlyButtonsClose is set. The ID of an existing model can't be edited;
  // only a new record gets one here. Save trims the nickname and turns an empty one into
  // undefined.
  return (
    <EditDialog
      title={t('Edit Model')}
      onCancel={() => close()}
      onlyButtonsClose={!isEqual(edited, before)}
      cancelText={t('Cancel')}
      className="gap-5"
      actions={
        <>
          <Button variant="default" loading={test?.testing} disabled={!modelId} onClick={() => void runTest()}>
            {t('Test Model')}
          </Button>
          <Button
            disabled={!modelId}
            onClick={() => close({ ...edited, modelId, nickname: nickname.trim() || undefined })}
          >
            {t('Save')}
          </Button>
        </>
      }
    >
      <TextInput
        label={t('Model ID')}
        spellCheck={false}
        autoCapitalize="off"
        disabled={model !== undefined}
        data-autofocus={(!isSmall && !model) || undefined}
        value={edited.modelId}
        onChange={event => edit({ modelId: event.currentTarget.value })}
      />
      <TextInput
        label={t('Nickname')}
        placeholder={t('optional')}
        dir="auto"
        value={nickname}
        onChange={event => edit({ nickname: event.currentTarget.value })}
      />
      <AdaptiveSelect
        label={t('Model Type')}
        data={types}
        allowDeselect={false}
        value={type}
        onChange={value => edit({ type: types.find(known => known.value === value)?.value })}
      />
      {type === 'chat' && (
        <Checkbox.Group
          label={t('Capabilities')}
          value={capabilities}
          onChange={chosen => edit({ capabilities: chosen as ModelCapability[] })}
        >
          <div className="mt-2 flex flex-wrap gap-x-6 gap-y-2">
            {abilities.map(ability => (
              <Checkbox key={ability.value} {...ability} />
            ))}
          </div>
        </Checkbox.Group>
      )}
      <fieldset className="flex flex-col gap-2">
        <legend className="mb-2 font-medium">{t('Advanced Settings')}</legend>
        <div className="flex flex-wrap gap-x-6 gap-y-3">
          <Tokens
            label={t('Context Window')}
            placeholder={t('e.g. 128000')}
            value={contextWindow}
            onChange={value => edit({ contextWindow: value })}
            max={10_000_000}
            step={1000}
          />
          <Tokens
            label={t('Max Output Tokens')}
            placeholder={t('e.g. 4096')}
            value={maxOutput}
            onChange={value => edit({ maxOutput: value })}
            max={1_000_000}
            step={100}
          />
        </div>
      </fieldset>
      <div role="status" className="empty:hidden">
        {test?.basicTest?.status === 'success' && <span className="text-tint-success">{t('Test successful')}</span>}
        {test?.basicTest?.status === 'error' && (
          <AppTooltip label={test.basicTest.error} multiline maw={300} openOnTouch withArrow>
            <button type="button" className="cursor-help text-tint-error underline decoration-dotted">
              {t('Test failed')}
            </button>
          </AppTooltip>
        )}
      </div>
    </EditDialog>
  )
})

interface TokensProps {
  label: string
  placeholder: string
  value: number | undefined
  /**
   * Called without a value, it takes the limit out of use by setting it to undefined.
   */
  onChange: (value?: number) => void
  max: number
  step: number
}

/**
 * Takes whole numbers from 1 up to the given maximum. The label goes to the input as well, so the
 * visible one is hidden from screen readers to keep it from being read twice.
 */
function Tokens({ label, ...input }: TokensProps) {
  return (
    <div className="flex flex-col gap-1">
      <span aria-hidden>{label}</span>
      <LazyNumberInput label={label} {...input} min={1} allowDecimal={false} isGrouped width={140} />
    </div>
  )
}

// Runs when this module is loaded, so the module has to be imported before the dialog is opened by
// its name.
registerDialog('model-edit', ModelEdit)
