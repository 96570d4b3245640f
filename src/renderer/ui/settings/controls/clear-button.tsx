import { CloseButton } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'

/** At the end of a number's field, for those that may be left open. */
export function ClearButton({ onClick }: { onClick: () => void }) {
  const t = useTranslate()
  return <CloseButton size="xs" aria-label={t('Clear')} onClick={onClick} />
}
