/*
 * Fills the place of whatever failed to draw with an apology, ways to go on and, on request, the
 * technical details. `ErrorBoundary` hands in the error and a `retry` that clears it, which draws
 * the children again. If they fail once more, the boundary catches that too and this view returns.
 */
import { Button } from '@mantine/core'
import { IconAlertTriangle } from '@tabler/icons-react'
import { useState } from 'react'
import { useTranslate } from '../../../locales/translate'
import { areErrorsReported } from '../../../platform/crash-reports/report-error'
import { navigate } from '../../../platform/ui-state/navigation'
import type { ErrorFallbackProps } from './error-boundary'

export function DefaultErrorFallback({ error, retry }: ErrorFallbackProps) {
  const t = useTranslate()
  const [isErrorShown, showError] = useState(false)
  // Doesn't reload the window. Clearing the error alone would draw the same page again, so it also
  // goes to the start page; `replace` puts that in place of the current history entry, so that
  // going back doesn't lead straight to the failing page.
  const reload = () => {
    retry()
    navigate('/', { replace: true })
  }
  // The text claims that the error was reported only while reporting is on. `role="alert"` has
  // screen readers announce the notice when it appears.
  return (
    <div className="flex h-full overflow-auto p-4">
      <div role="alert" className="m-auto flex w-full max-w-lg flex-col items-center gap-3 text-center">
        <span className="rounded-full bg-wash-warning p-3 text-tint-warning">
          <IconAlertTriangle size={28} aria-hidden />
        </span>
        <h2 className="text-lg font-semibold">{t('Something went wrong!')}</h2>
        <p className="text-balance text-tint-secondary">
          {t(
            areErrorsReported()
              ? 'The application encountered an unexpected error. This error has been automatically reported.'
              : 'The application encountered an unexpected error.',
          )}
        </p>
        <div className="mt-2 flex flex-wrap justify-center gap-2">
          <Button onClick={retry}>{t('Try Again')}</Button>
          <Button variant="default" onClick={reload}>
            {t('Reload App')}
          </Button>
          <Button variant="subtle" aria-expanded={isErrorShown} onClick={() => showError(!isErrorShown)}>
            {t(isErrorShown ? 'Hide Error' : 'Show Error')}
          </Button>
        </div>
        {isErrorShown && <ErrorDetails error={error} />}
      </div>
    </div>
  )
}

/**
 * Name, message and stack stay untranslated, as they were thrown. A stack is optional on an error,
 * so its heading goes away with it.
 */
function ErrorDetails({ error }: { error: Error }) {
  const t = useTranslate()
  return (
    <div className="w-full select-text rounded-md border border-line bg-background-secondary p-3 text-start text-xs">
      <p className="font-semibold">{t('Error:')}</p>
      <p className="wrap-anywhere">
        {error.name}: {error.message}
      </p>
      {error.stack && (
        <>
          <p className="mt-2 font-semibold">{t('Stack:')}</p>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
          <pre tabIndex={0} className="max-h-48 overflow-auto">
            {error.stack}
          </pre>
        </>
      )}
    </div>
  )
}
