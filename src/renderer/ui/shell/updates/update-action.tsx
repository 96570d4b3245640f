/*
 * Shows the step that fits the status in the update store: a bar while a version downloads, a
 * restart button once it is there, and otherwise a button that looks for one. The status changes
 * from outside as the updater sends its news, so the component moves from step to step without a
 * state of its own.
 */
import { Button, Progress } from '@mantine/core'
import { addresses } from '../../../../shared/addresses'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { checkForUpdateNow } from './update-listeners'
import { installUpdate, useUpdateStore } from './update-store'

/** What people can do next on the way to a new version. */
export function UpdateAction({ language }: { language: string }) {
  const t = useTranslate()
  const { status, progress, error } = useUpdateStore()
  if (status === 'downloading') {
    return (
      <div className="flex w-full flex-col gap-1">
        <Progress value={progress} animated aria-label={t('Downloading...')} />
        <p className="text-xs text-tint-tertiary">{t('Downloading...')}</p>
      </div>
    )
  }
  // When the installation fails, installUpdate sets the status to 'error', and the button for
  // checking takes this one's place.
  if (status === 'downloaded') return <Button onClick={installUpdate}>{t('Restart & Update')}</Button>
  const check = async () => {
    // Where the program can't update itself, the maker's site has the newest version.
    if (!(await checkForUpdateNow())) {
      // For 'en' the path ends in /check_update/en.
      await platform.openLink(`${addresses.siteOrigin}/redirect_app/check_update/${language}`)
    }
  }
  const isChecking = status === 'checking'
  return (
    <div className="flex flex-wrap items-center justify-end gap-3">
      {!platform.isDesktopLike && (
        <Button variant="default" onClick={() => location.reload()}>
          {t('Reload')}
        </Button>
      )}
      {status === 'error' && error && <p className="text-tint-error wrap-anywhere">{error}</p>}
      <Button disabled={isChecking} onClick={() => void check()}>
        {isChecking ? t('Checking...') : t('Check Update')}
      </Button>
    </div>
  )
}
