import { Kbd } from '@mantine/core'
import { IconAlertTriangle } from '@tabler/icons-react'
import { useTranslate } from '../../../locales/translate'
import { formatKey } from './format-key'

interface ShortcutTextProps {
  /** Key names with "+" between them; empty for none. */
  shortcut: string
  /** Another action has the same keys. */
  isConflict?: boolean
  className?: string
}

export function ShortcutText({
  shortcut,
  isConflict,
  className = 'flex-wrap justify-end rtl:justify-start',
}: ShortcutTextProps) {
  const t = useTranslate()
  if (!shortcut) return <span className={className}>{t('None')}</span>
  return (
    // From left to right in every language, as on the keyboard.
    <span dir="ltr" className={`inline-flex items-center align-middle gap-1 ${className}`}>
      {shortcut.split('+').map(key => (
        <Kbd key={key}>{formatKey(key)}</Kbd>
      ))}
      {isConflict && (
        <IconAlertTriangle
          size={16}
          role="img"
          aria-label={t('Another action has the same keys.')}
          className="text-tint-warning"
        />
      )}
    </span>
  )
}
