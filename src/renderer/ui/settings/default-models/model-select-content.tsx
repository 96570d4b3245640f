import { IconSelector } from '@tabler/icons-react'
import type { ComponentProps } from 'react'
import { findProvider } from '../../../../shared/models/registry/model-settings'
import type { ModelSelection } from '../../../../shared/settings/settings'
import { getProviderModels } from '../../../models/lists/provider-models'
import { useModelRegistryVersion } from '../../../models/registry/use-model-registry-version'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { nameOf } from '../models/model-list'

interface ModelSelectContentProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** What is chosen here, for screen readers. */
  label: string
  choice: ModelSelection | undefined
  autoText: string
  testId?: string
}

/** Shows a chosen model with its provider, and opens the list around it. */
export function ModelSelectContent({ label, choice, autoText, testId, ...button }: ModelSelectContentProps) {
  const text = useModelText(choice) ?? autoText
  return (
    <button
      {...button}
      type="button"
      aria-label={`${label}: ${text}`}
      data-testid={testId}
      className="flex min-h-8 w-80 max-w-full items-center justify-between gap-2 rounded-full border border-line-control px-3 text-start hover:bg-background-hover"
    >
      <span dir="auto" className="truncate">
        {text}
      </span>
      <IconSelector size={16} className="shrink-0 text-tint-tertiary" aria-hidden />
    </button>
  )
}

/** "OpenAI/GPT-5.4"; ids stand for what is gone. */
function useModelText(choice: ModelSelection | undefined): string | undefined {
  useModelRegistryVersion()
  const customProviders = useSettingsStore(settings => settings.customProviders)
  const settings = useSettingsStore(({ providers }) => providers?.[choice?.provider ?? ''])
  if (!choice?.provider || !choice.model) return undefined
  const provider = findProvider(choice.provider, { customProviders })
  const model = provider && getProviderModels(provider, settings).find(({ modelId }) => modelId === choice.model)
  return `${provider?.name ?? choice.provider}/${model ? nameOf(model) : choice.model}`
}
