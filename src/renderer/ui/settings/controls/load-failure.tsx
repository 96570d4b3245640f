import { Button } from '@mantine/core'
import { useTranslate } from '../../../locales/translate'

interface LoadFailureProps {
  /** What is missing and why; without it only that something is. */
  text?: string
  onRetry: () => void
}

/** Stands in the place of what could not be read. */
export function LoadFailure({ text, onRetry }: LoadFailureProps) {
  const t = useTranslate()
  return (
    <p role="alert" className="flex flex-wrap items-center justify-center gap-3 wrap-anywhere">
      {text ?? t('Failed to load')}
      <Button variant="default" onClick={() => onRetry()}>
        {t('Retry')}
      </Button>
    </p>
  )
}
