import { IconChevronDown } from '@tabler/icons-react'
import type { ComponentProps } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { TestId } from '../../../test-ids'
import { ProviderAvatar } from './provider-avatar'
import { useModelLabel } from './use-model-label'

interface ModelPickerTriggerProps extends ComponentProps<'button'> {
  model: { provider: string; modelId: string } | undefined
}

/** Names the model that answers. Without one it draws the eye: nothing can be sent. */
export function ModelPickerTrigger({ model, ...button }: ModelPickerTriggerProps) {
  const t = useTranslate()
  const label = useModelLabel(model)
  return (
    <button
      {...button}
      type="button"
      data-testid={TestId.model.selectorTrigger}
      // The focus stays where it was, and comes back there when the list closes.
      onMouseDown={event => event.preventDefault()}
      className={`flex min-w-0 items-center gap-1.5 rounded-full px-2.5 py-1.5 @max-sm:px-1 text-tint-secondary hover:bg-background-hover ${model ? '' : 'animate-pulse [animation-timing-function:steps(8)]'}`}
    >
      {model && (
        // In a narrow box the name needs the room.
        <span className="shrink-0 @max-sm:hidden">
          <ProviderAvatar provider={model.provider} size={18} />
        </span>
      )}
      <span dir="auto" className="truncate">
        {label ?? t('Select Model')}
      </span>
      <IconChevronDown size={14} className="shrink-0 @max-sm:hidden" />
    </button>
  )
}
