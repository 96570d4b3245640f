import { useTranslate } from '../../../../locales/translate'

/** A thin bar along the lower edge of a card; nothing while nobody knows how far it is. */
export function IndexingProgress({ value }: { value: number | undefined }) {
  const t = useTranslate()
  if (value === undefined) return null
  const percent = Math.min(100, Math.max(0, Math.round(value)))
  return (
    <span
      role="progressbar"
      aria-label={t('Indexing')}
      aria-valuenow={percent}
      className="absolute inset-x-0 bottom-0 h-0.75 bg-background-tertiary"
    >
      <span className="block h-full bg-fill-brand transition-[width]" style={{ width: `${percent}%` }} />
    </span>
  )
}
