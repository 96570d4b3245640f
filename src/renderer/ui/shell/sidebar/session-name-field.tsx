import { useTranslate } from '../../../locales/translate'

interface SessionNameFieldProps {
  name: string
  onCommit: (name: string) => void
  onCancel: () => void
}

/** Takes the place of a chat's name while that is edited. Enter and leaving it keep the text, Escape does not. */
export function SessionNameField({ name, onCommit, onCancel }: SessionNameFieldProps) {
  const t = useTranslate()
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: somebody has just asked to edit it
      autoFocus
      dir="auto"
      aria-label={t('Edit')}
      defaultValue={name}
      className="session-name-field"
      onFocus={event => event.currentTarget.select()}
      onBlur={event => onCommit(event.currentTarget.value)}
      onKeyDown={event => {
        // An input method confirms what it proposes with the same keys.
        if (event.nativeEvent.isComposing) return
        if (event.key === 'Enter') onCommit(event.currentTarget.value)
        if (event.key === 'Escape') onCancel()
      }}
    />
  )
}
