/*
 * Shows the address of the signed-in account, with a button that opens the site and one that logs
 * out. The profile comes from a shared query, whose state decides between the address, a loading
 * text and an error with a retry. Logging out is left to the function that the parent passes in.
 */
import { ActionIcon, Alert, Button } from '@mantine/core'
import { IconExternalLink } from '@tabler/icons-react'
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import type { Ref } from 'react'
import { useTranslate } from '../../../locales/translate'
import { userProfileQuery } from '../../../models/hosted/sign-in'
import { TestId } from '../../test-ids'
import { openLinkWithAuth } from './website-links'

interface LoggedInViewProps {
  ref?: Ref<HTMLDivElement>
  /**
   * The click neither awaits nor catches it, so an implementation has to deal with its own
   * failures, as the one from useAuthTokens does by logging them.
   */
  clearAuthTokens: () => Promise<void>
}

/** Whose account it is, and the way out of it. */
export function LoggedInView({ ref, clearAuthTokens }: LoggedInViewProps) {
  const t = useTranslate()
  // With 'always' the profile is fetched on each return to the window, even if it still counts as
  // fresh. A failed refetch keeps the data, so the address can stand above the error; a dash
  // appears when loading failed with no data or the profile has no address.
  const { data, isError, isFetching, refetch } = useQuery({
    ...userProfileQuery,
    refetchOnWindowFocus: 'always',
    placeholderData: keepPreviousData,
  })
  return (
    <div ref={ref} className="flex flex-col gap-4">
      <header className="flex items-center gap-2">
        <h2 className="text-xl font-semibold">ParlaneAI</h2>
        <ActionIcon
          aria-label={t('{{label}}: {{value}}', { label: t('Open in Browser'), value: 'ParlaneAI' })}
          onClick={() => void openLinkWithAuth('/')}
        >
          <IconExternalLink size={18} />
        </ActionIcon>
      </header>
      <div className="flex flex-wrap items-center justify-between gap-3 rounded-md border border-line p-4">
        <div className="min-w-0">
          <div className="text-xs text-tint-tertiary">{t('Email')}</div>
          <div dir="ltr" className="wrap-anywhere" data-testid={TestId.account.address}>
            {data || isError ? data?.email || '–' : t('Loading...')}
          </div>
        </div>
        <Button variant="default" data-testid={TestId.account.logout} onClick={() => void clearAuthTokens()}>
          {t('Log out')}
        </Button>
      </div>
      {isError && (
        <Alert color="parlane-error" role="alert">
          <div className="flex flex-wrap items-center justify-between gap-2">
            {t('Failed to load account data. Please try again.')}
            <Button size="compact-sm" variant="default" loading={isFetching} onClick={() => void refetch()}>
              {t('Retry')}
            </Button>
          </div>
        </Alert>
      )}
    </div>
  )
}
