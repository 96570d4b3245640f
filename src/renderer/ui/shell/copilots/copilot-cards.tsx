/*
 * Lays copilots out as a grid of cards, for people's own and for published ones alike. For
 * published ones it also turns the state of a paged query into what people see: a loading text,
 * the cards, and below them a failure, a text for no results or a button for the next page.
 */
import { Button } from '@mantine/core'
import type { ReactNode } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import type { useRemoteCopilotsByCursor } from '../../../agent/copilots/published-copilots'
import { useTranslate } from '../../../locales/translate'
import { LoadFailure } from '../../settings/controls/load-failure'
import type { CopilotType } from './copilot-footer'
import { CopilotItem } from './copilot-item'

interface CopilotCardsProps {
  copilots: readonly Copilot[]
  /**
   * Without it, CopilotItem treats the copilot as one of people's own.
   */
  type?: CopilotType
  highlightTerm?: string
}

export function CopilotCards({ copilots, type, highlightTerm }: CopilotCardsProps) {
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(17rem,100%),1fr))] gap-3">
      {copilots.map(copilot => (
        <CopilotItem key={copilot.id} copilot={copilot} type={type} highlightTerm={highlightTerm} />
      ))}
    </ul>
  )
}

interface PublishedCardsProps {
  found: ReturnType<typeof useRemoteCopilotsByCursor>
  highlightTerm?: string
  /** Stands there when nothing was found. */
  empty: ReactNode
  /** People ask once for all that could not be read. */
  onRetry?: () => void
}

/** What the hosted service has found so far. */
export function PublishedCards({ found, highlightTerm, empty, onRetry }: PublishedCardsProps) {
  const t = useTranslate()
  // A failed later page leaves the earlier cards standing, with the failure below them.
  const { copilots, isLoading, isError, isFetchingNextPage, hasNextPage, fetchNextPage, refetch } = found
  if (isLoading) return <p className="text-tint-tertiary">{t('Loading...')}</p>
  // With 18 cards there, this asks for the next page; with none, the first request itself is
  // repeated.
  const more = () => void (copilots.length ? fetchNextPage() : refetch())
  return (
    <>
      {copilots.length > 0 && <CopilotCards copilots={copilots} type="remote" highlightTerm={highlightTerm} />}
      {isError && !isFetchingNextPage ? (
        <LoadFailure
          onRetry={() => {
            // The list goes on by itself, while onRetry lets the caller repeat other reads that
            // failed beside it.
            more()
            onRetry?.()
          }}
        />
      ) : copilots.length === 0 ? (
        empty
      ) : (
        hasNextPage && (
          <Button variant="default" className="self-center" loading={isFetchingNextPage} onClick={more}>
            {t('Load More')}
          </Button>
        )
      )}
    </>
  )
}

/** In the place of cards. */
export const NoCards = ({ children }: { children: ReactNode }) => <p className="text-tint-tertiary">{children}</p>
