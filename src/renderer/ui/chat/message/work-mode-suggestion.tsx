/*
 * Shows the model's suggestion to use Work Mode, with its reason and a button for each mode. A
 * click records the choice in local state, moves the focus where that helps, and hands the
 * session, message and mode to `answerSuggestion`. The state lasts only as long as that call.
 */
import { Button } from '@mantine/core'
import { IconRobot } from '@tabler/icons-react'
import { useState } from 'react'
import type { SessionMode } from '../../../engine/actions/session-mode'
import { answerSuggestion } from '../../../engine/sending/answer-suggestion'
import { useTranslate } from '../../../locales/translate'
import { focusMessageInput } from '../../../platform/ui-state/message-input'
import { useIsSmallScreen } from '../../render/theme/screen-size'
import { runAction } from './message-actions/run-action'

interface WorkModeSuggestionProps {
  /** The model's own words. */
  reason?: string
  sessionId: string
  messageId: string
  /**
   * Takes away the buttons but leaves the heading and the reason.
   */
  readOnly: boolean
}

/** Stands in place of an answer until people have chosen how they want it. */
export function WorkModeSuggestion({ reason, sessionId, messageId, readOnly }: WorkModeSuggestionProps) {
  const t = useTranslate()
  const isSmall = useIsSmallScreen()
  // The mode being acted on, or undefined when nothing runs. It decides which button shows as
  // loading.
  const [chosen, setChosen] = useState<SessionMode>()
  // Returns a click handler, so `choose('work')` in the markup starts nothing while drawing.
  const choose = (mode: SessionMode) =>
    runAction(async () => {
      // Covers the other button too, as only the chosen one is shown as loading.
      if (chosen) return
      setChosen(mode)
      if (!isSmall) focusMessageInput() // The button goes. On a small screen a keyboard would cover the answer.
      try {
        await answerSuggestion(sessionId, messageId, mode)
      } finally {
        // Runs after a failure as well. Without it the spinner would stay and neither mode could
        // be chosen again.
        setChosen(undefined)
      }
    })
  return (
    <section
      aria-label={t('Work Mode suggested')}
      className="flex w-fit max-w-full flex-col gap-2 rounded-md border border-line px-3 py-2.5 max-sm:border-0 max-sm:p-0"
    >
      <div className="flex gap-2.5">
        <IconRobot size={20} aria-hidden className="mt-0.5 shrink-0 text-tint-brand" />
        <div className="min-w-0">
          <p className="font-semibold">{t('Work Mode suggested')}</p>
          {reason && (
            <p dir="auto" className="text-sm wrap-anywhere text-tint-secondary">
              {reason}
            </p>
          )}
        </div>
      </div>
      {!readOnly && (
        <div className="flex flex-wrap justify-end gap-2">
          <Button size="compact-sm" variant="default" loading={chosen === 'chat'} onClick={choose('chat')}>
            {t('Continue in Chat Mode')}
          </Button>
          <Button size="compact-sm" loading={chosen === 'work'} onClick={choose('work')}>
            {t('Use Work Mode')}
          </Button>
        </div>
      )}
    </section>
  )
}
