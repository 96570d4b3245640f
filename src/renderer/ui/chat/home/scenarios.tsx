/*
 * Offers the scenarios for new people as a grid of cards under a heading, and begins a chat from
 * the card that is picked. A pick goes through runAction into begin, which resolves the scenario
 * in the current language and hands it to beginScenario together with the chat. A ref lets one
 * beginning run at a time.
 */
import { useRef } from 'react'
import { NEW_USER_SCENARIOS, resolveScenarioContent, type Scenario } from '../../../content/scenarios/scenarios'
import { useTranslate } from '../../../locales/translate'
import { trackingEvent } from '../../../platform/analytics/tracking-event'
import { useLanguage } from '../../../platform/settings/current-settings'
import { runAction } from '../message/message-actions/run-action'
import { beginScenario, type NewChat } from './new-chat'
import { ScenarioCardGrid } from './scenario-card-grid'

/** What new people can begin with when nothing comes to their mind. Their choices for the chat go along. */
export function Scenarios({ chat }: { chat: NewChat }) {
  const t = useTranslate()
  const language = useLanguage()
  // A ref and not state: it changes at once, without a render, so the second of two quick clicks
  // already sees it.
  const isBeginning = useRef(false)

  const begin = async (scenario: Scenario) => {
    if (isBeginning.current) return // An impatient hand clicks twice.
    isBeginning.current = true
    trackingEvent('lead_chat_card_click', scenario.titleKey, chat.settings ?? {})
    try {
      await beginScenario(chat, resolveScenarioContent(scenario, language))
    } finally {
      // Also after a failure, which goes on to runAction: otherwise the cards would stay dead
      // until this is mounted anew.
      isBeginning.current = false
    }
  }
  return (
    <div className="min-h-0 flex-1 overflow-y-auto">
      <div className="conversation-width @container flex min-h-full flex-col justify-center gap-5 py-6">
        <header className="flex flex-col gap-1 text-center text-balance">
          <h1 className="text-xl max-sm:text-base">{t('What would you like Parlane to help with?')}</h1>
          <p className="text-tint-secondary">
            {t('Choose a scenario to explore Parlane, or type your own question below.')}
          </p>
        </header>
        <ScenarioCardGrid scenarios={NEW_USER_SCENARIOS} onSelect={scenario => runAction(() => begin(scenario))()} />
      </div>
    </div>
  )
}
