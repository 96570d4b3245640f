import { Loader } from '@mantine/core'
import { IconSearch } from '@tabler/icons-react'
import { Command } from 'cmdk'
import {
  Children,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { AdaptiveModal } from './adaptive-modal'

interface PaletteProps {
  opened: boolean
  onClose: () => void
  /** Its name, for those who don't see it. */
  label: string
  placeholder: string
  search: string
  onSearchChange: (search: string) => void
  /** Before the palette looks at a key: what is prevented here, such as Enter, chooses no row. */
  onKeyDown?: (event: KeyboardEvent<HTMLInputElement>) => void
  /** Shown when there is no row; "" before anybody has searched. */
  emptyText: string
  /** Called whenever the end of the list is in sight, for lists that grow. */
  onEndInSight?: () => void
  size?: 'lg' | 'xl'
  field?: RefObject<HTMLInputElement | null>
  fieldTestId?: string
  /** Sections with rows. Whoever opens the palette leaves out what the search does not want. */
  children: ReactNode
}

/** How near the end of the list is in sight, in pixels. */
const END_DISTANCE = 48

/**
 * A field above rows to choose from: people type, go up and down with the arrow keys, and Enter or a click chooses.
 * It stays open until `onClose` is heeded.
 *
 *     <Palette …>
 *       <PaletteSection title={t('Commands')}>
 *         <PaletteRow id="add" label={t('Add')} onChoose={add} />
 */
export function Palette(props: PaletteProps) {
  const { opened, onClose, label, size = 'lg', ...content } = props
  return (
    <AdaptiveModal
      opened={opened}
      onClose={onClose}
      label={label}
      size={size}
      isThereAtOnce
      withCloseButton={false}
      padding={0}
      // Its list grows and shrinks with every letter, and the field must stay where it is.
      centered={false}
      yOffset="10dvh"
    >
      <PaletteContent label={label} {...content} />
    </AdaptiveModal>
  )
}

function PaletteContent(props: Omit<PaletteProps, 'opened' | 'onClose' | 'size'>) {
  const { label, placeholder, search, onSearchChange, onKeyDown, emptyText, onEndInSight, children } = props
  const ownField = useRef<HTMLInputElement>(null)
  const { field = ownField, fieldTestId } = props
  useFocusWhileThere(field)
  const list = useRef<HTMLDivElement>(null)
  const lookForEnd = () => {
    if (!onEndInSight || !list.current) return
    const { scrollTop, clientHeight, scrollHeight } = list.current
    if (scrollTop + clientHeight >= scrollHeight - END_DISTANCE) onEndInSight()
  }
  useEffect(lookForEnd)
  const [chosen, setChosen] = useState('')
  // When many rows go at once the kit may lose its place, and Enter would choose none of those that come.
  useEffect(() => {
    if (list.current?.querySelector('[aria-selected=true]')) return
    setChosen(list.current?.querySelector<HTMLElement>('[role=option]:not([aria-disabled=true])')?.dataset.value ?? '')
  })
  // The kit itself still looks for the row before, so that a high one would stay out of sight.
  useEffect(() => {
    list.current?.querySelector(`[data-value="${CSS.escape(chosen)}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [chosen])
  return (
    <Command
      label={label}
      value={chosen}
      onValueChange={setChosen}
      shouldFilter={false}
      vimBindings={false}
      className="flex flex-col"
    >
      <div className="flex items-center gap-2 border-b border-line px-3">
        <IconSearch size={16} className="shrink-0 opacity-50" aria-hidden />
        <Command.Input
          ref={field}
          data-autofocus
          data-testid={fieldTestId}
          className="h-11 w-full min-w-0 bg-transparent text-sm outline-none"
          placeholder={placeholder}
          value={search}
          onValueChange={onSearchChange}
          onKeyDown={onKeyDown}
          onFocus={event => event.currentTarget.select()} // The next search takes the place of the last one.
        />
      </div>
      <Command.List
        ref={list}
        label={label}
        onScroll={lookForEnd}
        onMouseDown={event => event.preventDefault()} // People type on after they have clicked on a row.
        className="max-h-[min(600px,65dvh)] scroll-py-2 overflow-x-hidden overflow-y-auto p-2"
      >
        {children}
      </Command.List>
      {emptyText && (
        <Command.Empty className="pt-4 pb-8 text-center text-sm text-tint-secondary">{emptyText}</Command.Empty>
      )}
    </Command>
  )
}

/** The kit would wait for a moment, in which letters go elsewhere. */
function useFocusWhileThere(field: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const { activeElement } = document
    field.current?.focus()
    return () => {
      if (activeElement instanceof HTMLElement) activeElement.focus({ preventScroll: true })
    }
  }, [field])
}

/** Rows under a heading, which goes when they do. */
export function PaletteSection({ title, children }: { title: string; children: ReactNode }) {
  if (Children.toArray(children).length === 0) return null
  return (
    <Command.Group
      heading={title}
      className="not-first:pt-2 [&>[cmdk-group-heading]]:px-2 [&>[cmdk-group-heading]]:py-1.5 [&>[cmdk-group-heading]]:text-xs [&>[cmdk-group-heading]]:text-tint-tertiary"
    >
      {children}
    </Command.Group>
  )
}

interface PaletteItemProps {
  /** No other row of the palette has it. */
  id: string
  /** Without it the row only tells something, and the arrow keys pass over it. */
  onChoose?: () => void
  /** For what the row has no room to show. */
  hint?: string
  testId?: string
  /** The name of a row whose content has none. */
  label?: string
  children: ReactNode
}

/** A row with a content of its own. Most rows are a `PaletteRow`. */
export function PaletteItem({ id, onChoose, hint, testId, label, children }: PaletteItemProps) {
  return (
    <Command.Item
      value={id}
      disabled={!onChoose}
      onSelect={onChoose}
      title={hint}
      aria-label={label}
      data-testid={testId}
      className="rounded-md px-2 py-1.5 aria-[disabled=false]:cursor-pointer data-[selected=true]:bg-background-selected"
    >
      {children}
    </Command.Item>
  )
}

interface PaletteRowProps extends Omit<PaletteItemProps, 'children'> {
  icon?: ReactNode
  label: string
  description?: string
  /** A badge or a number at the end of the row. */
  right?: ReactNode
  /** Something is under way: a spinner stands in the place of the icon, and the row can't be chosen. */
  isBusy?: boolean
}

export function PaletteRow({ icon, label, description, right, isBusy, onChoose, ...item }: PaletteRowProps) {
  return (
    <PaletteItem {...item} onChoose={isBusy && onChoose ? ignore : onChoose}>
      <div className="flex min-h-8 items-center gap-3">
        {isBusy ? <Loader size={16} className="mx-1.5 shrink-0" /> : icon}
        <div className="min-w-0 flex-1">
          <div dir="auto" className="line-clamp-2 wrap-anywhere rtl:text-right">
            {label}
          </div>
          {description && (
            <div dir="auto" className="truncate text-xs text-tint-tertiary rtl:text-right">
              {description}
            </div>
          )}
        </div>
        {right}
      </div>
    </PaletteItem>
  )
}

/** The row under the arrow keys stays there while it is busy. */
const ignore = () => {}
