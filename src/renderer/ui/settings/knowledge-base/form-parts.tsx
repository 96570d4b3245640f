// What the dialogs have in common in which people create and change a base.
import { Button, TextInput } from '@mantine/core'
import { IconTrash } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { getParserName } from '../document-parser/parser-options'

interface KnowledgeBaseNameInputProps {
  value: string
  onChange: (name: string) => void
  label?: string
  autoFocus?: boolean
}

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

interface KnowledgeBaseFormActionsProps {
  onCancel: () => void
  /** On the button that submits the form. */
  confirmText: string
  isConfirmDisabled?: boolean
  isBusy?: boolean
  onDelete?: () => void
}

export function KnowledgeBaseFormActions(props: KnowledgeBaseFormActionsProps) {
  const { onCancel, confirmText, isConfirmDisabled = false, isBusy = false, onDelete } = props
  const t = useTranslate()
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
