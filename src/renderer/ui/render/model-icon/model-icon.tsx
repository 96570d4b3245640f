import { IconPicture } from './icon-picture'
import { BRAND_ICONS, getProviderIconSrc } from './icon-pictures'
import { matchModelBrand } from './model-brands'

interface ModelIconProps {
  modelId: string
  providerId?: string
  size?: number
  className?: string
}

/** The mark of the model's maker, else of its provider, else its first letter. It stands beside the name. */
export function ModelIcon({ modelId, providerId, size = 16, className = '' }: ModelIconProps) {
  const brand = matchModelBrand(modelId)
  const src = brand ? BRAND_ICONS[brand] : providerId && getProviderIconSrc(providerId)
  if (src) return <IconPicture src={src} size={size} className={className} />
  return (
    <span
      aria-hidden
      className={`inline-grid shrink-0 place-items-center rounded-full bg-background-tertiary leading-none font-medium text-tint-secondary ${className}`}
      style={{ width: size, height: size, fontSize: size * 0.6 }}
    >
      {[...modelId][0]?.toUpperCase()}
    </span>
  )
}
