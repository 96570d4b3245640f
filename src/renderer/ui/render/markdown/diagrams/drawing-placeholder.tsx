/*
 * Stands in for a drawing not yet there: a decorative icon beside translated loading text.
 */
import { IconChartBar } from '@tabler/icons-react'
import { useTranslate } from '../../../../locales/translate'

export function DrawingPlaceholder() {
  const t = useTranslate()
  return (
    <span className="drawing-placeholder">
      <IconChartBar size={18} aria-hidden />
      {t('Loading...')}
    </span>
  )
}
