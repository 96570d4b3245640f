interface ProviderLetterAvatarProps {
  providerId: string
  providerName: string
  size?: number
}

/** Dark enough for a white letter. */
const COLORS = [
  '#b42318',
  '#b54708',
  '#92600a',
  '#4d7c0f',
  '#15803d',
  '#0f766e',
  '#0e7490',
  '#0369a1',
  '#1d4ed8',
  '#4338ca',
  '#6d28d9',
  '#7e22ce',
  '#a21caf',
  '#be185d',
  '#be123c',
  '#475569',
]

/** A disc with the first letter of a name; the same id always has the same colour. */
export function ProviderLetterAvatar({ providerId, providerName, size = 32 }: ProviderLetterAvatarProps) {
  const sum = providerId.split('').reduce((total, character) => total + character.charCodeAt(0), 0)
  return (
    <span
      aria-hidden
      className="inline-grid shrink-0 place-items-center rounded-full leading-none font-medium text-white"
      style={{ width: size, height: size, fontSize: size / 2, background: COLORS[sum % COLORS.length] }}
    >
      {[...providerName][0]?.toUpperCase() ?? 'X'}
    </span>
  )
}
