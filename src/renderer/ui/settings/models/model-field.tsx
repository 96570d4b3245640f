import { Input } from '@mantine/core'
import { IconSelector } from '@tabler/icons-react'
import type { ComponentProps } from 'react'
import type { ModelSelection } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import type { ModelFilter } from '../../../models/lists/model-search'
import { getUsableProviders } from '../../../models/lists/offered-providers'
import { ModelPicker } from '../../chat/input/model-picker/model-picker'
import { useModelNames } from './use-model-names'

interface ModelFieldProps {
  label: string
  hint?: string
  choice: ModelSelection | undefined
  onChoose: (choice: ModelSelection | undefined) => void
  /** Shown without a choice. */
  autoText: string
  /** A choice can't be taken back. */
  required?: boolean
  disabled?: boolean
  /** For kinds of model that few providers have. Without it chat models are listed. */
  modelFilter?: ModelFilter
  /** Of these kinds, those of all that are set up, unless it names others. */
  getProviders?: typeof getUsableProviders
  testId?: string
}

/** A setting whose value is a model. */
export function ModelField(props: ModelFieldProps) {
  const { label, hint, choice, onChoose, autoText, required = false, disabled, modelFilter, testId } = props
  const { getProviders = modelFilter && getUsableProviders } = props
  const content = (
    <ModelSelectContent label={label} choice={choice} autoText={autoText} disabled={disabled} data-testid={testId} />
  )
  return (
    <Input.Wrapper
      label={label}
      labelElement="div"
      required={required && !disabled}
      description={hint}
      inputWrapperOrder={['label', 'input', 'description']}
      classNames={{ description: 'mt-1' }}
    >
      {disabled ? (
        content
      ) : (
        <ModelPicker
          showAuto={!required}
          autoText={autoText}
          position="bottom-start"
          searchPosition="top"
          modelFilter={modelFilter}
          getProviders={getProviders}
          selectedProviderId={choice?.provider}
          selectedModelId={choice?.model}
          onSelect={(provider, model) => onChoose(provider ? { provider, model } : undefined)}
        >
          {content}
        </ModelPicker>
      )}
    </Input.Wrapper>
  )
}

interface ModelSelectContentProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** What is chosen here, for screen readers. */
  label: string
  choice: ModelSelection | undefined
  autoText: string
}

/** Shows a chosen model with its provider, and opens the list around it. */
function ModelSelectContent({ label, choice, autoText, ...button }: ModelSelectContentProps) {
  const t = useTranslate()
  const names = useModelNames(choice)
  const text = names ? `${names.provider}/${names.model}` : autoText
  return (
    <button
      {...button}
      type="button"
      aria-label={t('{{label}}: {{value}}', { label, value: text })}
      className="flex min-h-8 w-80 max-w-full items-center justify-between gap-2 rounded-2xl border border-line-control px-3 py-1 text-start enabled:hover:bg-background-hover disabled:opacity-60"
    >
      <span dir="auto" className="min-w-0 wrap-anywhere">
        {text}
      </span>
      <IconSelector size={16} className="shrink-0 text-tint-tertiary" aria-hidden />
    </button>
  )
}
