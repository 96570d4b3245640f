import { IconChevronDown, IconChevronsDown, IconChevronsUp, IconChevronUp } from '@tabler/icons-react'
import { memo, useEffect, useRef, useState } from 'react'
import { useTranslate } from '../../../../locales/translate'
import { useIsAtEnd } from './use-is-at-end'
import './minimap.css'

interface MessageNavigationProps {
  onScrollToTop(): void
  onScrollToBottom(): void
  onScrollToPrev(): void
  onScrollToNext(): void
}

const STAY_MILLISECONDS = 2000

/**
 * Leads through a chat, from one message of the user to the next. It unfolds under the pointer and with the keyboard's
 * focus. Else only the way to the end is in sight, and not even that while people are there.
 */
export const MessageNavigation = memo((ways: MessageNavigationProps) => {
  const t = useTranslate()
  const isAtEnd = useIsAtEnd()
  const [isOpen, setOpen] = useState(false)
  const timer = useRef<number>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const open = () => {
    clearTimeout(timer.current)
    setOpen(true)
  }
  const closeSoon = () => {
    clearTimeout(timer.current)
    timer.current = window.setTimeout(() => setOpen(false), STAY_MILLISECONDS)
  }
  const buttons = [
    { label: t('Return to the top'), icon: IconChevronsUp, onClick: ways.onScrollToTop },
    { label: t('Back to previous message'), icon: IconChevronUp, onClick: ways.onScrollToPrev },
    { label: t('Next message'), icon: IconChevronDown, onClick: ways.onScrollToNext },
    { label: t('Scroll to the bottom'), icon: IconChevronsDown, onClick: ways.onScrollToBottom },
  ]
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: this only shows its buttons
    <div
      className="message-navigation"
      data-form={isOpen ? 'open' : isAtEnd ? 'hidden' : 'folded'}
      onPointerEnter={open}
      onPointerLeave={closeSoon}
      onFocus={open}
      onBlur={closeSoon}
    >
      <div className="message-navigation-buttons">
        {buttons.map(({ label, icon: Icon, onClick }) => (
          <button key={label} type="button" aria-label={label} onClick={() => onClick()}>
            <Icon size={16} />
          </button>
        ))}
      </div>
    </div>
  )
})
MessageNavigation.displayName = 'MessageNavigation'
