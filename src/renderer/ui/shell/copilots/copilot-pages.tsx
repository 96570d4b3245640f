import { Button, Loader, Switch } from '@mantine/core'
import { IconPlus } from '@tabler/icons-react'
import { useNavigate, useSearch } from '@tanstack/react-router'
import type { ReactNode } from 'react'
import type { Copilot } from '../../../agent/copilots/copilot'
import { useMyCopilots } from '../../../agent/copilots/my-copilots'
import { useTranslate } from '../../../locales/translate'
import { useUIStore } from '../../../platform/ui-state/ui-store'
import { createCopilot } from './copilot-actions'
import { CopilotItem } from './copilot-item'

const SHOWN_IN_OVERVIEW = 6

export function CopilotsOverview() {
  const t = useTranslate()
  const navigate = useNavigate()
  const { copilots } = useMyCopilots()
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
          {copilots && copilots.length > 0 && (
            <Button
              size="compact-sm"
              variant="subtle"
              className="ms-auto"
              onClick={() => void navigate({ to: '/copilots/my' })}
            >
              {t('See All')}
            </Button>
          )}
        </div>
        <CopilotCards copilots={copilots?.slice(0, SHOWN_IN_OVERVIEW)} empty={<NoCopilots />} />
      </section>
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

export function MyCopilots() {
  const { copilots } = useMyCopilots()
  return <CopilotCards copilots={copilots} empty={<NoCopilots />} />
}

export function CopilotSearch() {
  const t = useTranslate()
  const { copilots } = useMyCopilots()
  const { q = '' } = useSearch({ strict: false })
  const term = q.trim()
  const searched = term.toLowerCase()
  const found = copilots?.filter(({ name, prompt, description }) =>
    [name, prompt, description].some(text => text?.toLowerCase().includes(searched)),
  )
  return (
    <CopilotCards
      copilots={found}
      highlightTerm={term}
      empty={<p className="text-tint-tertiary">{t('No copilots matched your search.')}</p>}
    />
  )
}

interface CopilotCardsProps {
  /** Undefined until they are known. */
  copilots: readonly Copilot[] | undefined
  highlightTerm?: string
  empty: ReactNode
}

function CopilotCards({ copilots, highlightTerm, empty }: CopilotCardsProps) {
  if (!copilots) return <Loader size="sm" />
  if (copilots.length === 0) return empty
  return (
    <ul className="grid grid-cols-[repeat(auto-fill,minmax(min(17rem,100%),1fr))] gap-3">
      {copilots.map(copilot => (
        <CopilotItem key={copilot.id} copilot={copilot} highlightTerm={highlightTerm} />
      ))}
    </ul>
  )
}

function NoCopilots() {
  const t = useTranslate()
  return <p className="text-tint-tertiary">{t('No copilots yet. Create your first one!')}</p>
}
