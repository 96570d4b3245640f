import type { KeyboardEvent } from 'react'
import { useTranslate } from '../../../locales/translate'

interface SessionNameFieldProps {
  name: string
  /** The focus went elsewhere: the text counts. */
  onLeave: (name: string) => void
  /** Enter, or Escape without a name. */
  onKey: (name?: string) => void
}

/** Lies over a chat's name while that is edited. */
export function SessionNameField({ name, onLeave, onKey }: SessionNameFieldProps) {
  const t = useTranslate()
  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // With the same keys an input method takes or drops what it proposes.
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') onKey(event.currentTarget.value)
    if (event.key === 'Escape') onKey()
  }
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: somebody has just asked for it
      autoFocus
      dir="auto"
      aria-label={`${t('Edit')}: ${name}`}
      defaultValue={name}
      className="session-name-field"
      onFocus={event => event.currentTarget.select()}
      onBlur={event => onLeave(event.currentTarget.value)}
      onKeyDown={pressKey}
    />
  )
}
