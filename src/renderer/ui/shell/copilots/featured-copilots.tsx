/*
 * Lists published copilots below a row of tags that filter them. The chosen tag goes into the
 * remote query, so the filtering isn't done here, and undefined stands for all. Tags and copilots
 * are read by separate hooks.
 */
import { Chip } from '@mantine/core'
import { useState } from 'react'
import { useRemoteCopilotsByCursor, useRemoteCopilotTags } from '../../../agent/copilots/published-copilots'
import { useTranslate } from '../../../locales/translate'
import { NoCards, PublishedCards } from './copilot-cards'

export const PAGE_SIZE = 18

/** All that the hosted service publishes, or what has one tag. */
export function FeaturedCopilots() {
  const t = useTranslate()
  // The tags can fail on their own, so a retry of the cards reads them again only if they are
  // lacking.
  const { tags, isError: lacksTags, refetch: readTags } = useRemoteCopilotTags()
  // Clicking the chosen tag again unchecks it, which leads back to all.
  const [chosen, choose] = useState<string>()
  const found = useRemoteCopilotsByCursor({ limit: PAGE_SIZE, tag: chosen })
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap gap-2">
        <Chip checked={chosen === undefined} onChange={() => choose(undefined)}>
          {t('All')}
        </Chip>
        {tags.map(tag => (
          <Chip key={tag} checked={tag === chosen} onChange={isChosen => choose(isChosen ? tag : undefined)}>
            {t.any(tag)}
          </Chip>
        ))}
      </div>
      <PublishedCards
        found={found}
        empty={<NoCards>{t('No featured copilots available.')}</NoCards>}
        onRetry={() => lacksTags && void readTags()}
      />
    </div>
  )
}
