/*
 * Offers matching skills while the draft ends in a slash and the beginning of a name. The focus
 * stays in the message field, which passes its keys to the handler that the list publishes through
 * onKeyDown and learns from the answer whether a key was used up. A choice only hands the name to
 * the caller; the draft is not changed here. Screen readers learn of the marked option through
 * attributes set on the field.
 */
import {
  type KeyboardEvent,
  type Ref,
  useId,
  useImperativeHandle,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { useTranslate } from '../../../locales/translate'
import type { Draft } from '../../../platform/ui-state/drafts'
import { messageInputID } from '../../../platform/ui-state/message-input'
import { findSlashSkillQuery, suggestSkills } from './slash-skill'
import { useEnabledSkills } from './work-mode/enabled-skills'

/** Whether the key was meant for the list, and has done what it does there. */
export type SuggestionKeyHandler = (event: KeyboardEvent) => boolean

interface SkillSuggestionsProps {
  draft: Draft
  onChoose(name: string): void
  /** For the field, which keeps the focus. Nothing while there is no list. */
  onKeyDown: Ref<SuggestionKeyHandler>
}

/** The skills that a name begun with a slash may mean. */
export function SkillSuggestions({ draft, onChoose, onKeyDown }: SkillSuggestionsProps) {
  // Only the query is taken from the draft, since a string compares by value; the object around it
  // is new at each call and would look like a change every time. A slash alone gives an empty
  // query, which still opens the list, hence the checks for undefined.
  const query = useSyncExternalStore(draft.subscribe, () => findSlashSkillQuery(draft.text)?.query)
  const [isClosed, setClosed] = useState(false)
  // Once the name has ended, the closing is forgotten, so the next slash opens the list again. The
  // check of isClosed keeps this update during drawing from repeating itself.
  if (query === undefined && isClosed) setClosed(false)
  if (query === undefined || isClosed) return null
  return <SkillList query={query} onChoose={onChoose} onClose={() => setClosed(true)} onKeyDown={onKeyDown} />
}

interface SkillListProps extends Pick<SkillSuggestionsProps, 'onChoose' | 'onKeyDown'> {
  query: string
  onClose(): void
}

function SkillList({ query, onChoose, onClose, onKeyDown }: SkillListProps) {
  const t = useTranslate()
  const listId = useId()
  const skills = suggestSkills(useEnabledSkills() ?? [], query)
  // The mark remembers which query it was made for, so another query starts at the first skill
  // without an effect to reset it.
  const [marked, setMarked] = useState({ query, index: 0 })
  // The mark is kept within the list if fewer skills are left for the same query. With none the
  // index may be -1, which leaves current undefined, and nothing is drawn.
  const index = marked.query === query ? Math.min(marked.index, skills.length - 1) : 0
  const current = skills[index]
  const getOptionId = (place: number) => `${listId}-${place}`

  const handleKey: SuggestionKeyHandler = event => {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event
    // With a modifier the key is left to the field, so Shift+Enter doesn't choose a skill.
    if (!current || shiftKey || ctrlKey || altKey || metaKey) return false
    // Adding the length keeps the remainder from being negative. With 8 skills, up from 0 gives (0
    // - 1 + 8) % 8 = 7, and down from 7 gives 0.
    const move = (step: number) => setMarked({ query, index: (index + step + skills.length) % skills.length })
    if (key === 'ArrowDown') move(1)
    else if (key === 'ArrowUp') move(-1)
    else if (key === 'Enter' || key === 'Tab') onChoose(current.name)
    else if (key === 'Escape') onClose()
    else return false
    // Reached only by keys used above. It keeps the arrows from moving the caret and Tab from
    // leaving the field.
    event.preventDefault()
    return true
  }
  // Without a dependency list the handler is published anew after each draw, so it works with the
  // current mark and skills. React clears the ref when the list unmounts.
  useImperativeHandle(onKeyDown, () => handleKey)
  useMarkedOption(listId, current && getOptionId(index))

  if (!current) return null
  return (
    <div
      id={listId}
      role="listbox"
      tabIndex={0}
      aria-label={t('Skills')}
      className="skill-suggestions"
      onKeyDown={handleKey}
    >
      {skills.map(({ name, description }, place) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus, and handles the keys
        // biome-ignore lint/a11y/useFocusableInteractive: see above
        <div
          key={name}
          id={getOptionId(place)}
          role="option"
          aria-selected={place === index}
          className="skill-suggestion"
          onMouseDown={event => event.preventDefault()}
          onClick={() => onChoose(name)}
        >
          <b className="shrink-0 font-medium">/{name}</b>
          <span dir="auto" className="truncate text-tint-tertiary">
            {description}
          </span>
        </div>
      ))}
    </div>
  )
}

/** Keeps it in view, and tells screen readers of it, which follow the focus of the field. */
function useMarkedOption(listId: string, optionId: string | undefined): void {
  useLayoutEffect(() => {
    if (!optionId) return undefined
    document.getElementById(optionId)?.scrollIntoView({ block: 'nearest' })
    const field = document.getElementById(messageInputID)
    field?.setAttribute('aria-controls', listId)
    field?.setAttribute('aria-activedescendant', optionId)
    // Runs before another option is marked as well as on unmounting, so the field doesn't go on
    // pointing to an option that has gone.
    return () => {
      field?.removeAttribute('aria-controls')
      field?.removeAttribute('aria-activedescendant')
    }
  }, [listId, optionId])
}
