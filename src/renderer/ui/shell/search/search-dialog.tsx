/*
 * Runs a palette that shows either commands or results. Typed text waits until a command or Enter
 * passes it to `run`, which starts the search in `useChatSearch` and turns `isShowingResults` on;
 * the next letter turns it off but keeps the search. Hits come back in a `ChatSearch` and are
 * drawn a screenful at a time; at the end of those, the search goes on through further chats.
 * Choosing a hit closes the dialog and hands it to `useLeadToMessage`.
 */
import { IconSearch } from '@tabler/icons-react'
import { sumBy } from 'es-toolkit'
import { getDefaultStore } from 'jotai'
import {
  type KeyboardEvent,
  lazy,
  memo,
  Suspense,
  useCallback,
  useDeferredValue,
  useEffect,
  useRef,
  useState,
} from 'react'
import { getMessageText } from '../../../core/session/message-text'
import { useTranslate } from '../../../locales/translate'
import { currentSessionIdAtom } from '../../../platform/ui-state/current-session'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { Palette, PaletteItem, PaletteRow, PaletteSection } from '../../render/components/palette'
import { TestId } from '../../test-ids'
import { cutToWords } from './cut-to-words'
import { type ChatSearch, useChatSearch } from './use-chat-search'
import { useLeadToMessage } from './use-lead-to-message'

/**
 * Shared by the preload on opening and by `lazy`: a module is loaded once, so the first results
 * need not wait for one that is already there.
 */
const loadHitMessage = () => import('./hit-message')
/**
 * `lazy` takes only a default export, so the named one is wrapped as such.
 */
const HitMessage = lazy(async () => ({ default: (await loadHitMessage()).HitMessage }))

/** So many results are drawn, and as many again whenever the last one comes into sight. */
const SCREENFUL = 6

/** Finds messages in all chats, or in the one that is open, and leads to them. What was found stays for the next time. */
export function SearchDialog() {
  const t = useTranslate()
  const isOpen = useUIStore(ui => ui.openSearchDialog)
  const isGlobalOnly = useUIStore(ui => ui.searchDialogGlobalOnly)
  const setOpen = useUIStore(ui => ui.setOpenSearchDialog)
  const field = useRef<HTMLInputElement>(null)
  const [typed, setTyped] = useState('')
  // Kept apart from `search`, so that typing can hide the results without losing them.
  const [isShowingResults, showResults] = useState(false)
  const [drawnCount, setDrawnCount] = useState(SCREENFUL)
  const { search, start: startSearch, goOn } = useChatSearch()
  const leadToMessage = useLeadToMessage()
  useEffect(() => {
    if (isOpen) loadHitMessage().catch(() => {}) // The results tell when it can't be loaded.
  }, [isOpen])

  const close = () => setOpen(false)
  // Keeps its identity between renders, as `goOn` and `startSearch` do. A new function each time
  // would make the memoized `Results` render for every letter.
  const choose = useCallback(
    (...hit: Parameters<typeof leadToMessage>) => {
      setOpen(false)
      leadToMessage(...hit)
    },
    [setOpen, leadToMessage],
  )
  // Blank words leave the last search as it is. The drawn count starts over, or a new search would
  // at once draw as many results as people had scrolled through in the last one.
  const run = (words: string, sessionId: string | null) => {
    if (!words.trim()) return
    void startSearch(words, sessionId)
    showResults(true)
    setDrawnCount(SCREENFUL)
    field.current?.select() // The next search takes the place of this one.
  }
  // A letter comes first: taking many results away takes a moment.
  const shown = useDeferredValue(isShowingResults ? search : undefined)
  const runOnEnter = (event: KeyboardEvent) => {
    // With results on screen, Enter is left to the palette. While an input method is composing, it
    // only confirms the characters.
    if (isShowingResults || event.key !== 'Enter' || event.nativeEvent.isComposing) return
    // `shown` lags behind the typing: while old results are still drawn there is no command to
    // mark, so Enter goes on to search the open chat itself.
    if (!isGlobalOnly && !shown) return // The command that is marked runs.
    event.preventDefault()
    run(typed, isGlobalOnly ? null : getOpenChatId())
  }
  const hitCount = sumBy(shown?.sessions ?? [], ({ messages }) => messages.length)
  // With 14 hits, the count goes from 6 to 12 to 18; when the end comes into sight after that, the
  // search goes on from `next`. Comparing `shown` with `search` keeps a value that lags behind
  // from starting the same stretch twice.
  const showMore = () => {
    if (hitCount > drawnCount) setDrawnCount(drawnCount + SCREENFUL)
    else if (shown && shown === search && shown.state === 'done' && shown.next !== null) void goOn(shown)
  }
  return (
    <Palette
      opened={isOpen}
      onClose={close}
      label={t('Search')}
      placeholder={`${isGlobalOnly ? t('Search conversations') : t('Type a command or search')}...`}
      search={typed}
      onSearchChange={text => {
        setTyped(text)
        // A search that is under way goes on unseen; only the next one ends it.
        showResults(false)
      }}
      onKeyDown={runOnEnter}
      emptyText={shown?.state === 'done' ? t('No results found') : ''}
      onEndInSight={showMore}
      size={shown ? 'xl' : 'lg'}
      field={field}
      fieldTestId={TestId.session.searchInput}
    >
      {shown ? (
        <Results search={shown} count={drawnCount} onChoose={choose} onRetry={goOn} onSearch={startSearch} />
      ) : (
        !isGlobalOnly && <Commands typed={typed} run={run} />
      )}
    </Palette>
  )
}

/** No chat has an empty id, so nothing is found before one was open. */
const getOpenChatId = () => getDefaultStore().get(currentSessionIdAtom) ?? ''

/**
 * The rows are there for an empty field too. Choosing one then does nothing, since `run` turns
 * blank words away.
 */
function Commands({ typed, run }: { typed: string; run: (words: string, sessionId: string | null) => void }) {
  const t = useTranslate()
  return (
    <PaletteSection title={t('Search')}>
      <CommandRow
        label={t('Search in Current Conversation')}
        words={typed}
        testId={TestId.session.searchCurrent}
        onChoose={() => run(typed, getOpenChatId())}
      />
      <CommandRow
        label={t('Search All Conversations')}
        words={typed}
        testId={TestId.session.searchAll}
        onChoose={() => run(typed, null)}
      />
    </PaletteSection>
  )
}

interface CommandRowProps {
  label: string
  words: string
  testId: string
  onChoose: () => void
}

/**
 * The test id is also the row's id in the palette. "Search All Conversations" uses the same one
 * among the commands and below an empty result, which works because the two are not drawn
 * together.
 */
function CommandRow({ label, words, testId, onChoose }: CommandRowProps) {
  const t = useTranslate()
  return (
    <PaletteRow
      id={testId}
      icon={<IconSearch size={16} className="mx-1.5 shrink-0 opacity-50" aria-hidden />}
      label={words ? t('{{label}} "{{words}}"', { label, words }) : label}
      testId={testId}
      onChoose={onChoose}
    />
  )
}

interface ResultsProps {
  search: ChatSearch
  /** How many messages are drawn. */
  count: number
  /**
   * `words` are those that were searched for, not what the field holds by now.
   */
  onChoose: (sessionId: string, messageId: string, words: string) => void
  /**
   * Gets the failed search whole, so that what it found stays and it goes on from the same `next`.
   */
  onRetry: (search: ChatSearch) => unknown
  onSearch: (words: string, sessionId: string | null) => unknown
}

/** Not drawn again for the letters of the next search. */
const Results = memo(({ search, count, onChoose, onRetry, onSearch }: ResultsProps) => {
  const { words, state, sessions, sessionId } = search
  const t = useTranslate()
  // What is left of `count` for the chats further down. With a count of 6 and chats of 4, 5 and 3
  // hits, they draw 4, 2 and 0.
  let left = count
  return (
    <>
      {sessions.map(session => {
        const drawn = session.messages.slice(0, left)
        left -= drawn.length
        return (
          <PaletteSection key={session.id} title={t('Chat "{{name}}":', { name: session.name })}>
            {drawn.map(message => (
              <PaletteItem
                key={message.id}
                id={`${session.id}/${message.id}`}
                label={getMessageText(cutToWords(message, words))}
                onChoose={() => onChoose(session.id, message.id, words)}
              >
                <Suspense>
                  <HitMessage session={session} message={message} words={words} />
                </Suspense>
              </PaletteItem>
            ))}
          </PaletteSection>
        )
      })}
      {state === 'running' && <PaletteRow id="searching" isBusy label={t('Searching...')} />}
      {state === 'failed' && (
        <PaletteRow
          id="failed"
          label={t('Search unsuccessful')}
          description={t('Retry')}
          onChoose={() => onRetry(search)}
        />
      )}
      {state === 'done' && sessions.length === 0 && sessionId !== null && (
        <PaletteSection title={t('No results found')}>
          <CommandRow
            label={t('Search All Conversations')}
            words={words}
            testId={TestId.session.searchAll}
            onChoose={() => onSearch(words, null)}
          />
        </PaletteSection>
      )}
    </>
  )
})
// An arrow function inside `memo` has no name of its own for React's developer tools.
Results.displayName = 'Results'
