/*
 * Opens a list of models from any trigger and reports the chosen one. `ModelPicker` holds what
 * outlives an opening, such as the tab, and puts the same panel into a popover or a bottom sheet.
 * `PickerPanel` is mounted anew for each opening: it holds the search, has the sections worked out
 * from it, and hands the rows one stable set of actions. A choice closes the list first and then
 * passes through the outer `onSelect`, which may move the focus before it tells the caller.
 */
import './model-picker.css'
import { Popover, type PopoverProps } from '@mantine/core'
import {
  cloneElement,
  type KeyboardEvent,
  type MouseEvent,
  type ReactElement,
  type RefObject,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { useTranslate } from '../../../../locales/translate'
import { useHostedModelList } from '../../../../models/hosted/use-parlane-ai-models'
import type { ModelFilter } from '../../../../models/lists/model-search'
import type { getOfferedProviders } from '../../../../models/lists/offered-providers'
import { useProviders } from '../../../../models/lists/use-providers'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { BottomSheet } from '../../../render/components/bottom-sheet'
import { type ModelTab, SearchBox } from '../../../render/components/search-box'
import { useOpeningCount } from '../../../render/components/use-opening-count'
import { useIsSmallScreen } from '../../../render/theme/screen-size'
import { TestId } from '../../../test-ids'
import { ModelDetailCard } from './model-detail-card'
import { HoverCard, useHoverCard } from './model-hover-card'
import { ModelList, type SelectedModel } from './model-list'
import type { ModelDisabledCheck, ModelOption } from './model-options'
import type { RowActions } from './model-picker-row'
import { SetUpLinks } from './set-up-links'
import { useModelSections } from './use-model-sections'

interface ModelPickerProps extends SelectedModel, Pick<PopoverProps, 'position' | 'transitionProps'> {
  /** Opens the picker. */
  children: ReactElement<{ onClick?: (event: MouseEvent) => void }>
  /** Both are empty texts for "Auto". */
  onSelect: (providerId: string, modelId: string) => void
  /** Takes people to where they go on after a choice on a wide window. Without it they are back where they came from. */
  focusAfterChoice?: () => void
  /**
   * Called only on a wide window, before the list opens; the sheet of a small screen doesn't call
   * it.
   */
  onDropdownOpen?: () => void
  showAuto?: boolean
  autoText?: string
  /** Tells how models are chosen, when people allow it. */
  isCounted?: boolean
  modelFilter?: ModelFilter
  modelDisabledCheck?: ModelDisabledCheck
  /** Of the search, on a wide window. */
  searchPosition?: 'top' | 'bottom'
  /** Whose models are listed. Without it, of those that are offered for chats. */
  getProviders?: typeof getOfferedProviders
}

/** Chooses a model: in a list beside the trigger, on a small screen in a sheet. */
export function ModelPicker(props: ModelPickerProps) {
  const { children, position, transitionProps, onDropdownOpen, focusAfterChoice, ...choice } = props
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const [opened, setOpened] = useState(false)
  // Used as the panel's `key`: another number makes React drop the old panel with its search and
  // details, even while that one is still fading out.
  const opening = useOpeningCount(opened)
  // Kept out here, so the tab last used is still chosen at the next opening.
  const [tab, setTab] = useState<ModelTab>('all')
  // Switches off the popover's `returnFocus` for this closing. Otherwise the trigger would take
  // the focus back from where `focusAfterChoice` has put it.
  const [goesOnElsewhere, setGoesOnElsewhere] = useState(false)
  const close = () => setOpened(false)
  const onSelect: ModelPickerProps['onSelect'] = (providerId, modelId) => {
    if (focusAfterChoice && !isSmall) {
      setGoesOnElsewhere(true)
      focusAfterChoice()
    }
    choice.onSelect(providerId, modelId)
  }
  // Also closes an open list. The flag is reset here, so that an opening that ends without a
  // choice gives the focus back to the trigger again.
  const toggle = () => {
    setGoesOnElsewhere(false)
    if (!opened && !isSmall) onDropdownOpen?.()
    if (!opened && choice.isCounted) {
      trackingEvent('list_model_click', { provider: choice.selectedProviderId, modelId: choice.selectedModelId })
    }
    setOpened(!opened)
  }
  // The child's own `onClick` runs first and is kept. The child must pass `onClick` on to a real
  // element, or nothing opens the picker.
  const trigger = cloneElement(children, {
    onClick(event: MouseEvent) {
      children.props.onClick?.(event)
      toggle()
    },
  })
  const panel = (
    <PickerPanel key={opening} {...choice} onSelect={onSelect} tab={tab} onTabChange={setTab} close={close} />
  )
  if (isSmall) {
    return (
      <>
        {trigger}
        <BottomSheet opened={opened} onClose={close} label={t('Select Model')} maxHeight={88}>
          {panel}
        </BottomSheet>
      </>
    )
  }
  return (
    <Popover
      opened={opened}
      onChange={setOpened}
      width={360}
      position={position}
      transitionProps={transitionProps}
      trapFocus
      returnFocus={!goesOnElsewhere}
    >
      <Popover.Target>{trigger}</Popover.Target>
      <Popover.Dropdown p={0} aria-label={t('Select Model')}>
        {panel}
      </Popover.Dropdown>
    </Popover>
  )
}

interface PickerPanelProps
  extends Omit<ModelPickerProps, 'children' | 'position' | 'transitionProps' | 'focusAfterChoice'> {
  tab: ModelTab
  onTabChange: (tab: ModelTab) => void
  close: () => void
}

/** Another one for each opening, so that it begins with an empty search. */
function PickerPanel(props: PickerPanelProps) {
  const { onSelect, close, tab, onTabChange, modelFilter, modelDisabledCheck, searchPosition = 'bottom' } = props
  const { isCounted = false, showAuto = false, autoText, selectedProviderId, selectedModelId, getProviders } = props
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  const panel = useRef<HTMLDivElement>(null)
  const list = useRef<HTMLDivElement>(null)
  useShownChoice(list)
  const [search, setSearch] = useState('')
  const [details, setDetails] = useState<ModelOption | null>(null)
  const hover = useHoverCard()
  const hostedModels = useHostedModelList()
  const sections = useModelSections({ tab, search, modelFilter, modelDisabledCheck, hostedModels, getProviders })
  const { favoriteModel, unfavoriteModel } = useProviders()

  // Also used directly by the "Auto" entry, which passes no row and so skips the check for a
  // reason and the count in `select`.
  const choose = (providerId: string, modelId: string) => {
    close()
    onSelect(providerId, modelId)
  }
  // `choose` is a new function at each render. The rows read it through this ref, so `actions` can
  // keep its identity and the memoised rows aren't drawn again, while a click still reaches the
  // newest callback.
  const latest = useRef({ choose, isSmall })
  latest.current = { choose, isSmall }
  const actions = useMemo<RowActions>(
    () => ({
      // A model that can't be chosen is still counted, as "failed", but neither closes the list
      // nor reaches `onSelect`.
      select({ providerId: provider, modelId, disabledReason }) {
        const outcome = disabledReason ? 'failed' : 'success'
        if (isCounted) trackingEvent('select_model_click', { provider, modelId }, outcome)
        if (!disabledReason) latest.current.choose(provider, modelId)
      },
      setFavorite: ({ providerId, modelId }, isFavorite) =>
        (isFavorite ? favoriteModel : unfavoriteModel)(providerId, modelId),
      // The same call has two outcomes: a second sheet on a small screen, where the row element
      // isn't needed, or a card placed by that element.
      showDetails: (option, row) => (latest.current.isSmall ? setDetails(option) : hover.show({ option, row })),
      hideDetails: hover.hideSoon,
    }),
    [favoriteModel, unfavoriteModel, hover.show, hover.hideSoon, isCounted],
  )

  const searchBox = (
    <div className={`p-2 ${searchPosition === 'top' || isSmall ? 'border-b' : 'border-t'} border-line`}>
      <SearchBox search={search} tab={tab} onSearchChange={setSearch} onTabChange={onTabChange} />
    </div>
  )
  // On a small screen the search is always on top, whatever `searchPosition` says.
  const isSearchFirst = isSmall || searchPosition === 'top'
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the arrows move between the entries, which are buttons
    <div ref={panel} className="relative" data-testid={TestId.model.selectorPanel} onKeyDown={moveThroughOptions}>
      {isSearchFirst && searchBox}
      <div
        ref={list}
        className={`relative overflow-y-auto p-1.5 ${isSmall ? 'max-h-[70dvh]' : 'max-h-[48dvh]'}`}
        onScroll={hover.hide}
      >
        <ModelList
          sections={sections}
          tab={tab}
          actions={actions}
          selectedProviderId={selectedProviderId}
          selectedModelId={selectedModelId}
          setUp={!search.trim() && <SetUpLinks modelFilter={getProviders && modelFilter} onLeave={close} />}
          auto={showAuto ? { text: autoText ?? t('Auto'), onSelect: () => choose('', '') } : undefined}
        />
      </div>
      {!isSearchFirst && searchBox}
      {hover.model && (
        <HoverCard {...hover.model} panel={panel} onEnter={hover.stay} onLeave={hover.hideSoon} onGone={hover.hide} />
      )}
      <BottomSheet opened={details !== null} onClose={() => setDetails(null)} label={t('Model details')}>
        {details && <ModelDetailCard option={details} onClose={() => setDetails(null)} />}
      </BottomSheet>
    </div>
  )
}

/** A long list opens where the chosen model stands. */
function useShownChoice(list: RefObject<HTMLElement | null>): void {
  // Runs before the browser paints, so the list doesn't visibly jump. The ref never changes, so
  // this happens once for each mounted panel, and later scrolling is left alone.
  useLayoutEffect(() => {
    const { current: element } = list
    // Takes the first match: a chosen model that also stands among the leading favourites is shown
    // there.
    const chosen = element?.querySelector<HTMLElement>('.model-row:has([aria-current])')
    // Puts the row in the middle. With a row 40 high at 900 in a list 400 high, it scrolls to 900
    // - (400 - 40) / 2 = 720. `offsetTop` counts from the nearest positioned ancestor, which is
    // why the list is `relative`.
    if (chosen) element?.scrollTo({ top: chosen.offsetTop - (element.clientHeight - chosen.offsetHeight) / 2 })
  }, [list])
}

/** Up and down go from model to model; Enter in the search takes the first one found. */
function moveThroughOptions(event: KeyboardEvent<HTMLElement>): void {
  // While an input method composes text, Enter and the arrows belong to it and must not move or
  // choose anything.
  if (event.nativeEvent.isComposing) return
  const { target } = event
  if (!(target instanceof HTMLElement)) return
  const options = [...event.currentTarget.querySelectorAll<HTMLElement>('.model-option')]
  // -1 means that the key was pressed outside the models' buttons. Only a text field may go on
  // from there; on a star or a heading the keys keep their usual effect.
  const index = options.indexOf(target)
  const search = target instanceof HTMLInputElement && target.type === 'text' ? target.value : undefined
  if (index < 0 && search === undefined) return
  // From the search, -1 + 1 gives the first row, and up gives the last one through `at(-1)`. Up
  // from the first row stays there, and down from the last finds nothing to focus. Enter on a row
  // falls through to `return`, so the browser's own click chooses it.
  if (event.key === 'ArrowDown') options[index + 1]?.focus()
  else if (event.key === 'ArrowUp') options.at(index < 0 ? -1 : Math.max(0, index - 1))?.focus()
  else if (event.key === 'Enter' && search?.trim()) options[0]?.click()
  else return
  // Reached only for a key that was handled; it keeps the arrows from also scrolling the list or
  // moving the caret.
  event.preventDefault()
}
