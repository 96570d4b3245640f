import { IconArrowDown } from '@tabler/icons-react'
import { useTranslate } from '../../../../locales/translate'
import { useIsAtEnd } from '../minimap/use-is-at-end'

/** Leads back to the end of the chat, and is there only while that is out of sight. */
export function ScrollToBottomButton({ onClick }: { onClick(): void }) {
  const t = useTranslate()
  const isAtEnd = useIsAtEnd()
  return (
    <button
      type="button"
      aria-label={t('Scroll to the bottom')}
      inert={isAtEnd}
      className="absolute end-2 bottom-5 z-10 flex size-9.5 items-center justify-center rounded-xl border border-line bg-background-raised text-tint-secondary shadow-md transition duration-200 hover:text-tint-primary inert:translate-y-4 inert:opacity-0"
      onClick={onClick}
    >
      <IconArrowDown size={20} />
    </button>
  )
}
