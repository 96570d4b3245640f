import { type ClipboardEvent, type CompositionEvent, type KeyboardEvent, useLayoutEffect, useRef } from 'react'
import type { Draft } from '../../../platform/ui-state/drafts'
import { messageInputID } from '../../../platform/ui-state/message-input'
import { TestId } from '../../test-ids'

interface MessageInputEditorProps {
  draft: Draft
  placeholder: string
  ariaLabel: string
  isReadOnly?: boolean
  autoFocus?: boolean
  onKeyDown: (event: KeyboardEvent<HTMLTextAreaElement>) => void
  onPaste: (event: ClipboardEvent<HTMLTextAreaElement>) => void
}

/**
 * The field of a draft. The browser's own field holds what is shown, and the draft what has been written for good: a
 * key press draws nothing again.
 */
export function MessageInputEditor(props: MessageInputEditorProps) {
  const { draft, placeholder, ariaLabel, isReadOnly, autoFocus, onKeyDown, onPaste } = props
  const field = useRef<HTMLTextAreaElement>(null)
  const composition = useComposition(draft)

  useLayoutEffect(() => {
    const { current: element } = field
    if (!element) return
    const show = () => {
      if (element.value !== draft.text) element.value = draft.text
    }
    const stop = draft.subscribe(show)
    show()
    return () => {
      stop()
      draft.endComposition(element.value)
      draft.save()
    }
  }, [draft])

  return (
    <textarea
      ref={field}
      id={messageInputID}
      data-testid={TestId.chat.messageInput}
      aria-label={ariaLabel}
      placeholder={placeholder}
      readOnly={isReadOnly}
      // biome-ignore lint/a11y/noAutofocus: writing is what people come for
      autoFocus={autoFocus}
      className="message-editor"
      onInput={event => {
        if (!(event.nativeEvent as InputEvent).isComposing) draft.setText(event.currentTarget.value)
      }}
      onKeyDown={onKeyDown}
      {...composition}
      onPaste={event => {
        onPaste(event)
        composition.onPaste(event)
      }}
    />
  )
}

/** Characters that an input method is still putting together are shown, but belong to the draft only when they are final. */
function useComposition(draft: Draft) {
  /** What the word takes the place of. */
  const replaced = useRef<{ start: number; end: number } | null>(null)
  return {
    onCompositionStart({ currentTarget }: CompositionEvent<HTMLTextAreaElement>) {
      replaced.current = { start: currentTarget.selectionStart, end: currentTarget.selectionEnd }
      draft.beginComposition()
    },
    onCompositionEnd({ currentTarget }: CompositionEvent<HTMLTextAreaElement>) {
      if (!replaced.current) return // A paste has ended it.
      replaced.current = null
      draft.endComposition(currentTarget.value)
    },
    /** A paste ends the word without it and comes to stand in its place. */
    onPaste(event: ClipboardEvent<HTMLTextAreaElement>) {
      const place = replaced.current
      if (!place) return
      replaced.current = null
      const { currentTarget: field, clipboardData } = event
      const pasted = event.defaultPrevented ? '' : clipboardData.getData('text/plain')
      if (pasted) {
        event.preventDefault()
        field.value = draft.text.slice(0, place.start) + pasted + draft.text.slice(place.end)
        field.selectionStart = field.selectionEnd = place.start + pasted.length
      } else {
        field.value = draft.text
      }
      draft.endComposition(field.value)
    },
  }
}
