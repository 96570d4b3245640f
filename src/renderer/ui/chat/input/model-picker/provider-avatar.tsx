/*
 * Finds a picture for a provider id, trying the address in the provider's own record, then a
 * built-in icon, then a letter drawn from its name.
 */
import { useProviders } from '../../../../models/lists/use-providers'
import { IconPicture } from '../../../render/model-icon/icon-picture'
import { getProviderIconSrc } from '../../../render/model-icon/icon-pictures'
import { ProviderLetterAvatar } from './provider-letter-avatar'

interface ProviderAvatarProps {
  provider: string
  /** For a provider that is no longer offered. */
  providerName?: string
  size?: number
}

/** A provider's own picture, or its letter. */
export function ProviderAvatar({ provider, providerName, size = 24 }: ProviderAvatarProps) {
  const known = useProviders().providers.find(({ id }) => id === provider)
  // The current name wins over the one passed in. An id with no picture and neither name draws
  // nothing.
  const name = known?.name ?? providerName
  if (known?.iconUrl) {
    return <img src={known.iconUrl} alt={known.name} width={size} height={size} className="shrink-0 object-contain" />
  }
  const icon = getProviderIconSrc(provider)
  if (icon) return <IconPicture src={icon} size={size} />
  return name ? <ProviderLetterAvatar providerId={provider} providerName={name} size={size} /> : null
}
