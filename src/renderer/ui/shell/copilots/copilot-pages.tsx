/*
 * Renders the contents of three copilot pages: a short overview, the full list of people's own
 * copilots and the results of a search. Own copilots come from useMyCopilots and published ones
 * from useRemoteCopilotsByCursor, and both end up in the shared card components. Own copilots are
 * undefined while they are unknown, which MyCards turns into a loader, whereas the overview leaves
 * out its published section until there is something to show. The search filters own copilots here
 * and hands the same text to the remote query.
 */
import { Button, Loader, Switch } from '@mantine/core'
import { IconPlus } from '@tabler/icons-react'
import { useNavigate, useSearch } from '@tanstack/react-router'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useMyCopilots } from '../../../agent/copilots/my-copilots'
import { useRemoteCopilotsByCursor } from '../../../agent/copilots/published-copilots'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { createCopilot } from './copilot-actions'
import { CopilotCards, NoCards, PublishedCards } from './copilot-cards'
import { PAGE_SIZE } from './featured-copilots'

/**
 * Serves as the limit of the remote query and as the cut for both lists of the overview.
 */
const SHOWN_IN_OVERVIEW = 6

export function CopilotsOverview() {
  const t = useTranslate()
  const { copilots } = useMyCopilots()
  const { copilots: published } = useRemoteCopilotsByCursor({ limit: SHOWN_IN_OVERVIEW })
  // Cut again here, so that the section stays a preview even if the hook holds more than the
  // limit.
  const featured = published.slice(0, SHOWN_IN_OVERVIEW)
  const isShown = useUIStore(ui => ui.showCopilotsInNewSession)
  const setShown = useUIStore(ui => ui.setShowCopilotsInNewSession)
  return (
    <>
      <section className="flex flex-col gap-3">
        <div className="flex flex-wrap items-center gap-2">
          <h2 className="font-semibold">{t('My Created & Added Copilots')}</h2>
          <Button size="compact-sm" leftSection={<IconPlus size={14} />} onClick={() => void createCopilot()}>
            {t('Create')}
          </Button>
          {copilots && copilots.length > 0 && <SeeAll path="/copilots/my" />}
        </div>
        <MyCards copilots={copilots?.slice(0, SHOWN_IN_OVERVIEW)} />
      </section>
      {featured.length > 0 && (
        <section className="flex flex-col gap-3">
          <div className="flex flex-wrap items-center gap-2">
            <h2 className="font-semibold">{t('Parlane Featured')}</h2>
            <SeeAll path="/copilots/featured" />
          </div>
          <CopilotCards copilots={featured} type="remote" />
        </section>
      )}
      <section className="flex flex-col gap-3">
        <h2 className="font-semibold">{t('Settings')}</h2>
        <Switch
          label={t('Show My Copilots in New Conversations')}
          checked={isShown}
          onChange={event => setShown(event.currentTarget.checked)}
        />
      </section>
    </>
  )
}

function SeeAll({ path }: { path: string }) {
  const t = useTranslate()
  const navigate = useNavigate()
  return (
    <Button size="compact-sm" variant="subtle" className="ms-auto" onClick={() => void navigate({ to: path })}>
      {t('See All')}
    </Button>
  )
}

export function MyCopilots() {
  const { copilots } = useMyCopilots()
  return <MyCards copilots={copilots} />
}

/** Undefined until they are known. */
function MyCards({ copilots }: { copilots: readonly Copilot[] | undefined }) {
  const t = useTranslate()
  // Unknown and empty must stay apart: an empty list passed in while loading would invite people
  // to create their first copilot although they may have some.
  if (!copilots) return <Loader size="sm" />
  if (copilots.length === 0) return <NoCards>{t('No copilots yet. Create your first one!')}</NoCards>
  return <CopilotCards copilots={copilots} />
}

/** People's own copilots first, then those that the hosted service finds. */
export function CopilotSearch() {
  const t = useTranslate()
  // While own copilots are unknown they count as none, so their section is absent and no loader is
  // shown.
  const { copilots = [] } = useMyCopilots()
  const { q = '' } = useSearch({ strict: false })
  const term = q.trim()
  // Matching ignores case, but the highlight gets the text as it was typed: ' Poet ' gives the
  // term 'Poet' and is searched as 'poet'.
  const searched = term.toLowerCase()
  const found = useRemoteCopilotsByCursor({ limit: PAGE_SIZE, search: searched || undefined })
  // One matching text is enough. A text that is missing counts as no match, and without a term
  // every own copilot is listed.
  const own = copilots.filter(({ name, prompt, description }) =>
    [name, prompt, description].some(text => text?.toLowerCase().includes(searched)),
  )
  return (
    <>
      {own.length > 0 && (
        <section className="flex flex-col gap-3">
          <h2 className="font-semibold">{t('My Created & Added Copilots')}</h2>
          <CopilotCards copilots={own} highlightTerm={term} />
        </section>
      )}
      <section className="flex flex-col gap-3">
        <h2 className="font-semibold">{t('Parlane Featured')}</h2>
        <PublishedCards
          found={found}
          highlightTerm={term}
          empty={term && <NoCards>{t('No copilots matched your search.')}</NoCards>}
        />
      </section>
    </>
  )
}
