import { type KeyboardEvent, useEffect, useEffectEvent, useRef } from 'react'
import { useTranslate } from '../../../locales/translate'

interface SessionNameFieldProps {
  name: string
  /** The focus went elsewhere, or the list scrolled on: the text counts. */
  onLeave: (name: string) => void
  /** Enter, or Escape without a name. */
  onKey: (name?: string) => void
}

/** Lies over a chat's name while that is edited. */
export function SessionNameField({ name, onLeave, onKey }: SessionNameFieldProps) {
  const t = useTranslate()
  const field = useRef<HTMLInputElement>(null)
  const isDone = useRef(false)
  const leave = useEffectEvent((text: string) => {
    if (!isDone.current) onLeave(text)
    isDone.current = true
  })
  useEffect(() => {
    const { current: input } = field
    // A field that is taken off the page loses the focus without a word.
    return () => leave(input?.value ?? '')
  }, [])
  const pressKey = (event: KeyboardEvent<HTMLInputElement>) => {
    // With the same keys an input method takes or drops what it proposes.
    if (event.nativeEvent.isComposing) return
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    event.preventDefault() // Or the row, which gets the focus, would be pressed by the same key.
    isDone.current = true
    onKey(event.key === 'Enter' ? event.currentTarget.value : undefined)
  }
  return (
    <input
      ref={field}
      // biome-ignore lint/a11y/noAutofocus: somebody has just asked for it
      autoFocus
      dir="auto"
      aria-label={t('{{label}}: {{value}}', { label: t('Edit'), value: name })}
      defaultValue={name}
      className="session-name-field"
      onFocus={event => event.currentTarget.select()}
      onBlur={event => leave(event.currentTarget.value)}
      onKeyDown={pressKey}
    />
  )
}
