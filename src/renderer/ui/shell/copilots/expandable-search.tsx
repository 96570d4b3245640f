/*
 * Shows a search button that expands into a text field and reports searches to its owner. Typing
 * alone reports nothing: Enter or the search button sends the trimmed text. Clearing empties and
 * collapses the field, and reports an empty text.
 */
import { ActionIcon, TextInput } from '@mantine/core'
import { IconSearch, IconX } from '@tabler/icons-react'
import { type MouseEvent, useState } from 'react'
import { useTranslate } from '../../../locales/translate'

/** A button that becomes a field for a search. An empty text means that the search was cleared. */
export function ExpandableSearch({ onSearch }: { onSearch: (text: string) => void }) {
  const t = useTranslate()
  const [isExpanded, setExpanded] = useState(false)
  const [text, setText] = useState('')
  // Hooks have to run in the same order on each render, so this return stands below them.
  if (!isExpanded) {
    return (
      <ActionIcon aria-label={t('Search')} onClick={() => setExpanded(true)}>
        <IconSearch size={18} />
      </ActionIcon>
    )
  }
  const search = () => onSearch(text.trim())
  const clear = () => {
    setText('')
    setExpanded(false)
    onSearch('')
  }
  // Keeps a press on the inner buttons from taking the focus. With only blanks written, the blur
  // would collapse the field before the click arrives.
  const keepFocus = (event: MouseEvent) => event.preventDefault()
  return (
    <TextInput
      size="xs"
      autoFocus
      aria-label={t('Search copilots...')}
      placeholder={t('Search copilots...')}
      className="w-50 transition-opacity duration-200 max-sm:w-40 starting:opacity-0"
      value={text}
      onChange={event => setText(event.currentTarget.value)}
      onKeyDown={event => {
        // While an input method is composing, Enter confirms the characters and must not search.
        if (event.key === 'Enter' && !event.nativeEvent.isComposing) search()
      }}
      onBlur={() => {
        // Collapses without reporting a search; a field with text stays open.
        if (!text.trim()) setExpanded(false)
      }}
      rightSectionWidth={text ? 56 : 28}
      rightSection={
        <div className="flex">
          {text && (
            <ActionIcon size={24} aria-label={t('Clear')} onMouseDown={keepFocus} onClick={clear}>
              <IconX size={14} />
            </ActionIcon>
          )}
          <ActionIcon size={24} aria-label={t('Search')} onMouseDown={keepFocus} onClick={search}>
            <IconSearch size={14} />
          </ActionIcon>
        </div>
      }
    />
  )
}
