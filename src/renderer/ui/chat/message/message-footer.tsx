/*
 * Draws the small print below a message. The chosen settings and the message go to
 * createMessageStats, which decides what is said and in which order; here the items are only
 * joined by dots and given their tooltips. A message that was steered gets a second line, whether
 * or not there are any stats.
 */
import { IconArrowUp } from '@tabler/icons-react'
import { useShallow } from 'zustand/shallow'
import type { Message } from '../../../../shared/session/message'
import type { SessionType } from '../../../../shared/session/session'
import { useTranslate } from '../../../locales/translate'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { AppTooltip } from '../../render/components/app-tooltip'
import { createMessageStats } from './message-stats'

/** The model, what the reply cost and whatever else people have chosen to see. */
export function MessageFooter({ msg, sessionType }: { msg: Message; sessionType: SessionType }) {
  const t = useTranslate()
  // The selector builds a new object each time. Without the shallow comparison each of them would
  // count as a change and cause another render.
  const show = useSettingsStore(
    useShallow(({ showModelName, showTokenUsed, showWordCount, showFirstTokenLatency, showMessageTimestamp }) => ({
      showModelName,
      showTokenUsed,
      showWordCount,
      showFirstTokenLatency,
      showMessageTimestamp,
    })),
  )
  const stats = createMessageStats(msg, sessionType, show, t)
  return (
    <>
      {stats.length > 0 && (
        <p className="message-stats">
          {stats.map(({ label, tooltip }, index) => (
            <AppTooltip key={tooltip ?? label} label={tooltip} disabled={!tooltip}>
              <span>
                {index > 0 && '· '}
                <bdi>{label}</bdi>
              </span>
            </AppTooltip>
          ))}
        </p>
      )}
      {msg.steered && (
        <p className="message-stats">
          <IconArrowUp size={12} />
          {t('Interjected · seen by the model')}
        </p>
      )}
    </>
  )
}
