/*
 * Lets people choose between chat and work mode, and decide whether a first message may bring up a
 * suggestion to switch. The stored entry is 'on', 'off' or 'auto': two buttons write the first
 * two, and a switch moves between 'auto' and 'off'. Each of these controls reads the entry for
 * itself through useSessionAgentMode and writes it with setSessionAgentMode. Which half of the
 * section is visible depends on chat.status.
 */
import { IconBriefcase, IconMessageCircle } from '@tabler/icons-react'
import { useEffect, useState } from 'react'
import type { Session } from '../../../../../shared/session/session'
import { hasConversationStarted, resolveSessionMode } from '../../../../engine/actions/session-mode'
import { setSessionAgentMode, useSessionAgentMode } from '../../../../engine/actions/work-mode'
import { useTranslate } from '../../../../locales/translate'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { platform } from '../../../../platform/desktop/platform'
import { featureFlags } from '../../../../platform/feature-flags'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { NEW_SESSION, uiStore } from '../../../../platform/ui-state/ui-store'
import { AppTooltip } from '../../../render/components/app-tooltip'
import { TestId } from '../../../test-ids'
import { runAction } from '../../message/message-actions/run-action'
import type { PanelChat } from './panel-chat'
import { SwitchRow } from './panel-parts'

/** Whether the chat answers, or works. */
export function ModeSection({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  // The chat half stays mounted while it is invisible and still takes up space. The sandbox notice
  // is mounted only in work mode, so its check runs anew each time that mode becomes active.
  const { isActive } = chat.status
  if (!featureFlags.agentMode) return <OnlyChatMode />
  return (
    <>
      <fieldset className="grid grid-cols-[auto_auto] gap-2 px-2">
        <legend className="pt-1 pb-2 text-xs text-tint-tertiary">{t('Mode')}</legend>
        <ModeOptionButton chat={chat} value="off" />
        <ModeOptionButton chat={chat} value="on" />
      </fieldset>
      {/* Both lie in one place: a panel that shrinks would leave the pointer outside, and close. */}
      <div className="grid *:[grid-area:1/1]">
        <div className={isActive ? 'invisible' : undefined}>
          <Explanation>{t('Best for quick Q&A, writing, translation, explanations, and web search.')}</Explanation>
          <SmartSwitching chat={chat} />
        </div>
        <div className={`flex flex-col p-2 pb-1 ${isActive ? '' : 'invisible'}`}>
          <div className="flex flex-1 items-center rounded-md bg-background-secondary">
            <Explanation>
              {t('Best for multi-step tasks with files, code execution, tools, MCP, skills, or knowledge bases.')}
            </Explanation>
          </div>
          {isActive && <MissingSandbox />}
        </div>
      </div>
    </>
  )
}

/** Where nobody could do an agent's work. */
function OnlyChatMode() {
  const t = useTranslate()
  const { label, Icon } = OPTIONS.off
  return (
    <section className="flex gap-2 p-2">
      <Icon size={18} className="shrink-0" aria-hidden />
      <div>
        <h3>{t(label)}</h3>
        <p className="text-xs text-tint-tertiary">
          {t('This app currently supports Chat Mode only. Use Work Mode on the desktop app.')}
        </p>
      </div>
    </section>
  )
}

const Explanation = ({ children }: { children: string }) => <p className="p-2 text-xs text-tint-tertiary">{children}</p>

/**
 * OnlyChatMode refers to this from further up, which works because it reads it when rendering,
 * after the module has been evaluated.
 */
const OPTIONS = {
  off: { label: 'Chat Mode', Icon: IconMessageCircle, testId: TestId.agent.modeChat },
  on: { label: 'Work Mode', Icon: IconBriefcase, testId: TestId.agent.modeWork },
} as const

function ModeOptionButton({ chat, value }: { chat: PanelChat; value: 'on' | 'off' }) {
  const t = useTranslate()
  const { sessionId, status } = chat
  const entry = useSessionAgentMode(sessionId)
  // A new chat has no session to look into and counts as not started.
  const hasStarted = useSessionPart(sessionId === NEW_SESSION ? undefined : sessionId, hasConversationStarted) ?? false
  // The stored value can be 'auto', which neither button carries, so both sides are resolved to a
  // mode before they are compared.
  const isOtherMode = resolveSessionMode(value) !== resolveSessionMode(entry.value)
  const lacksTools = status.modelUnsupported && value === 'on'
  // Missing tool support blocks work mode only, and a locked entry blocks chat mode only. Once the
  // conversation has started, the mode that is not in use is blocked: in a chat that began with
  // 'on', the button for 'off' is disabled and the one for 'on' stays enabled.
  const disabled = lacksTools || (entry.locked && value !== 'on') || (hasStarted && isOtherMode)
  const { label, Icon, testId } = OPTIONS[value]
  // Taken from the status and not from the entry, since 'auto' would match neither button.
  const isSelected = status.displayValue === value
  const choose = async () => {
    // Compared with the stored value, not with what is selected. A click on chat mode while 'auto'
    // is stored therefore goes on and stores 'off', which turns smart switching off.
    if (value === entry.value) return
    trackingEvent('agent_mode_select', value === 'on' ? 'work_mode' : 'chat_mode', describe(chat, value === 'on'))
    uiStore.getState().setAgentModeLastSelected(value)
    await setSessionAgentMode(sessionId, value)
  }
  // Picked even for an enabled button, where the tooltip is off. If the model lacks tools, that
  // reason goes before the lock.
  const reason = lacksTools
    ? t('This model does not support Agent Mode')
    : t('Locked after the chat starts to keep tools and context consistent — start a new chat to change')
  // The button gets aria-disabled and no click handler in place of the disabled attribute, so it
  // can still be pointed at and focused, and the tooltip can say why it is blocked.
  return (
    <AppTooltip label={reason} disabled={!disabled} multiline maw={300}>
      <button
        type="button"
        className="work-mode-option"
        aria-pressed={isSelected}
        aria-disabled={disabled || undefined}
        data-testid={testId}
        onClick={disabled ? undefined : runAction(choose)}
      >
        <Icon size={18} className="shrink-0" aria-hidden />
        {t(label)}
      </button>
    </AppTooltip>
  )
}

/** Lets a model suggest work mode where a first message calls for it. */
function SmartSwitching({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { sessionId, status } = chat
  const entry = useSessionAgentMode(sessionId)
  // Unlike the mode buttons, this looks for a message from the user, since the suggestion belongs
  // to the first one.
  const isLate = useSessionPart(sessionId === NEW_SESSION ? undefined : sessionId, hasUserMessage) ?? false
  // Neither position stores 'on', so the event reports work mode as inactive both times. The
  // choice is also kept as the default in the UI store.
  const choose = (isOn: boolean) => {
    trackingEvent('smart_switching_click', isOn ? 'on' : 'off', describe(chat, false))
    uiStore.getState().setAgentModeSmartSwitchingDefault(isOn)
    return setSessionAgentMode(sessionId, isOn ? 'auto' : 'off')
  }
  return (
    <div className="mx-2 mb-1 rounded-md bg-background-secondary">
      <SwitchRow
        label={t('Smart Switching')}
        text={isLate ? t('Only available before the first message.') : t('Suggest Work Mode on the first message.')}
        checked={entry.value === 'auto'}
        disabled={entry.locked || status.modelUnsupported || isLate}
        onChange={isOn => runAction(() => choose(isOn))()}
      />
    </div>
  )
}

/** People would otherwise only notice that every command asks. */
function MissingSandbox() {
  const t = useTranslate()
  const [reason, setReason] = useState<string>()
  // Asked once per mount. Nothing is shown before the answer comes, or if it names no reason.
  useEffect(() => {
    platform.sandboxCheckAvailability().then(
      answer => setReason(answer.available ? undefined : answer.reason),
      () => {}, // Whether there is one shows with the first command.
    )
  }, [])
  if (!reason) return null
  return (
    <p role="status" className="mt-1 rounded-md bg-wash-warning p-2 text-xs wrap-anywhere text-tint-warning">
      {t('{{label}}: {{value}}', { label: t('Sandbox Not Available'), value: t.any(reason) })}
    </p>
  )
}

/**
 * Messages with other roles, such as a system prompt, don't count.
 */
const hasUserMessage = ({ messages }: Session) => messages.some(({ role }) => role === 'user')

/**
 * Puts the model's fields at the top level of the event. Spreading an undefined model adds nothing
 * and leaves isActive alone.
 */
const describe = ({ model }: PanelChat, isActive: boolean) => ({ ...model, isActive })
