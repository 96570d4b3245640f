import { IconArrowDown } from '@tabler/icons-react'
import { useEffect, useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'

/** Leads back to the end of the chat, and is there only while that is out of sight. */
export function ScrollToBottomButton({ onClick }: { onClick(): void }) {
  const t = useTranslate()
  const isAtBottom = useUIStore(ui => ui.messageScrollingAtBottom)
  // Until the list has told its place, that of the last chat stands there, and the button would fade away over this one.
  const [isPlaceKnown, setPlaceKnown] = useState(false)
  useEffect(() => setPlaceKnown(true), [])
  return (
    <button
      type="button"
      aria-label={t('Scroll to the bottom')}
      inert={isAtBottom || !isPlaceKnown}
      className="absolute end-2 bottom-5 z-10 flex size-9.5 items-center justify-center rounded-xl border border-line bg-background-raised text-tint-secondary shadow-md transition duration-200 hover:text-tint-primary inert:translate-y-4 inert:opacity-0"
      onClick={onClick}
    >
      <IconArrowDown size={20} />
    </button>
  )
}
