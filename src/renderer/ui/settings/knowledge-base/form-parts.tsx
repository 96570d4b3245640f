// What the dialogs have in common in which people create and change a base.
import { Button, Radio, TextInput } from '@mantine/core'
import { IconTrash } from '@tabler/icons-react'
import type { KnowledgeBaseProviderMode } from '../../../../shared/knowledge-base/requests'
import { getParserName } from '../../../core/settings/document-parsers'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveModal } from '../../render/components/adaptive-modal'

interface KnowledgeBaseNameInputProps {
  value: string
  onChange: (name: string) => void
  /**
   * Without a label, the placeholder text also becomes the accessible name, so screen readers can
   * still tell what the field is for.
   */
  label?: string
  autoFocus?: boolean
}

/**
 * Holds no state of its own. The text goes to onChange as typed, untrimmed, so spaces around a
 * name reach the caller.
 */
export function KnowledgeBaseNameInput({ value, onChange, label, autoFocus }: KnowledgeBaseNameInputProps) {
  const t = useTranslate()
  const placeholder = t('New knowledge base name')
  return (
    <TextInput
      label={label}
      aria-label={label ? undefined : placeholder}
      placeholder={placeholder}
      dir="auto"
      data-autofocus={autoFocus || undefined}
      value={value}
      onChange={event => onChange(event.currentTarget.value)}
    />
  )
}

/** The parser of a base stays the one that it was created with. */
export function DocumentParserDisplay({ parserType }: { parserType: string | undefined }) {
  // The type may be undefined for a base without a stored parser. It is passed on as it is, and
  // getParserName decides what to show.
  const t = useTranslate()
  return (
    <TextInput
      label={t('Document Parser')}
      description={t('Parser used to process uploaded documents')}
      value={getParserName(parserType, t)}
      disabled
    />
  )
}

/** In place of the models, where the hosted service brings them. */
export function KnowledgeBaseParlaneAIInfo({ hasError = false }: { hasError?: boolean }) {
  // The error is added below the info and doesn't replace it. Its alert role makes screen readers
  // announce it when it appears later.
  const t = useTranslate()
  return (
    <div className="text-tint-secondary">
      <p>{t('ParlaneAI brings all models that a knowledge base needs.')}</p>
      {hasError && (
        <p role="alert" className="text-tint-error">
          {t('Failed to load ParlaneAI models configuration')}
        </p>
      )}
    </div>
  )
}

interface KnowledgeBaseProviderModeSelectProps {
  mode: KnowledgeBaseProviderMode
  onChange: (mode: KnowledgeBaseProviderMode) => void
  /** For who is not signed in. */
  isHostedDisabled: boolean
}

/**
 * The parent owns the mode. Disabling the hosted choice doesn't move the selection away from it,
 * so the parent must pass a mode that suits who is signed out.
 */
export function KnowledgeBaseProviderModeSelect(props: KnowledgeBaseProviderModeSelectProps) {
  const { mode, onChange, isHostedDisabled } = props
  const t = useTranslate()
  // Mantine hands over the chosen value as a plain string. Comparing it with the one hosted value
  // narrows the type without a cast, and whatever else comes counts as custom.
  return (
    <Radio.Group
      label={t('Model Provider')}
      value={mode}
      onChange={chosen => onChange(chosen === 'parlane-ai' ? chosen : 'custom')}
    >
      <div className="flex flex-wrap gap-x-6 gap-y-2 pt-1">
        <Radio value="parlane-ai" label="ParlaneAI" disabled={isHostedDisabled} />
        <Radio value="custom" label={t('Custom')} />
      </div>
    </Radio.Group>
  )
}

interface KnowledgeBaseFormActionsProps {
  onCancel: () => void
  /** On the button that submits the form. */
  confirmText: string
  isConfirmDisabled?: boolean
  isBusy?: boolean
  /**
   * Without a handler there is no Delete button at all, which suits a dialog for a base that
   * doesn't exist yet.
   */
  onDelete?: () => void
}

/**
 * While busy, Delete is disabled and the submit button shows that it is loading, but Cancel gets
 * no such flag and can still be pressed.
 */
export function KnowledgeBaseFormActions(props: KnowledgeBaseFormActionsProps) {
  const { onCancel, confirmText, isConfirmDisabled = false, isBusy = false, onDelete } = props
  const t = useTranslate()
  // The submit button has no click handler, so these actions must be rendered inside the form
  // whose onSubmit does the work. Delete doesn't submit, as Mantine gives its buttons the type
  // "button" by default.
  return (
    <AdaptiveModal.Actions>
      {onDelete && (
        <Button
          variant="outline"
          color="parlane-error"
          className="me-auto"
          leftSection={<IconTrash size={16} />}
          disabled={isBusy}
          onClick={onDelete}
        >
          {t('Delete')}
        </Button>
      )}
      <AdaptiveModal.CloseButton onClick={onCancel}>{t('Cancel')}</AdaptiveModal.CloseButton>
      <Button type="submit" disabled={isConfirmDisabled} loading={isBusy}>
        {confirmText}
      </Button>
    </AdaptiveModal.Actions>
  )
}
