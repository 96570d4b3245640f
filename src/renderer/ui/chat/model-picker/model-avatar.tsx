import type { ModelOption } from './model-options'
import { ProviderLetterAvatar } from './provider-letter-avatar'

/** Stands in until models have pictures: a letter, in one colour for all models of a family. */
export function ModelAvatar({ option, size }: { option: ModelOption; size: number }) {
  const family = option.modelId.split(/[-.\d]/)[0] ?? option.modelId
  return <ProviderLetterAvatar providerId={family} providerName={option.name} size={size} />
}
