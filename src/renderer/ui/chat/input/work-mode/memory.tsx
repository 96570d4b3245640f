/*
 * Works out whether a chat reads its copilot's memories, the global ones or none, and offers the
 * switches that change this. The row's parts, the gate for the settings link and the page each
 * call useChatMemory, so they follow the same rule without passing results around. The number of
 * memories is read separately, for the scope that this rule gives.
 */
import { Button, Divider, Loader } from '@mantine/core'
import { type ReactNode, useEffect, useState } from 'react'
import { useCopilotMemory } from '../../../../agent/copilots/copilot-memory'
import { useMyCopilots } from '../../../../agent/copilots/my-copilots'
import { copilotScope, GLOBAL_SCOPE, listMemoriesForScope } from '../../../../agent/memory/memories'
import type { PlainTextKey } from '../../../../locales/text-keys'
import { useTranslate } from '../../../../locales/translate'
import { trackingEvent } from '../../../../platform/analytics/tracking-event'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { setSettings, useSettingsStore } from '../../../../platform/settings/current-settings'
import { NEW_SESSION } from '../../../../platform/ui-state/ui-store'
import { openDialog } from '../../../render/components/dialogs/dialogs'
import { leaveForSettings, type PanelChat } from './panel-chat'
import { Count, SwitchRow, Tag } from './panel-parts'

type Scope = 'copilot' | 'global' | 'none'

/** Whose memories the chat reads, if any. */
function useChatMemory({ sessionId, draftCopilot }: PanelChat) {
  // A new chat has no stored session to read, so the hooks get undefined in place of its id and
  // the copilot comes from the draft.
  const isNew = sessionId === NEW_SESSION
  const copilotId = useSessionPart(isNew ? undefined : sessionId, chat => chat.copilotId) ?? draftCopilot?.id
  const chatName = useSessionPart(isNew ? undefined : sessionId, chat => chat.name)
  const { copilots, addOrUpdate } = useMyCopilots()
  const own = copilots?.find(({ id }) => id === copilotId)
  const { owners, isEnabled, setEnabled } = useCopilotMemory()
  // Anything but an explicit false counts as on, a missing setting included.
  const isGlobalOn = useSettingsStore(settings => settings.memoryEnabled !== false)

  // Copilot memory goes before global memory. With both on the scope is copilot, with the
  // copilot's off it falls back to global, and with both off it is none.
  const isCopilotOn = copilotId !== undefined && isEnabled(copilotId) === true
  const scope: Scope = isCopilotOn ? 'copilot' : isGlobalOn ? 'global' : 'none'
  const remembered = owners?.find(({ id }) => id === copilotId)
  // An empty name is skipped like a missing one, because || is used and not ??. The id comes last,
  // so a copilot without any name can still be shown.
  const name = own?.name || remembered?.name || chatName || draftCopilot?.name || copilotId
  return {
    copilot: copilotId && name ? { id: copilotId, name } : undefined,
    /** The user's own, if it is one. */
    own,
    addOrUpdate,
    scope,
    isGlobalOn,
    isCopilotOn,
    setCopilotOn: setEnabled,
  }
}

/** How many there are; undefined until they are read. */
function useMemoryCount(copilotId: string | undefined): number | undefined {
  // The count is kept with the id it was read for. After a change from a copilot with 5 memories
  // to the global scope, the state still holds that 5, but the ids differ and the hook returns
  // undefined until the new count arrives.
  const [counted, setCounted] = useState<{ copilotId?: string; count: number }>()
  useEffect(() => {
    let isAsked = true
    const show = (count: number) => isAsked && setCounted({ copilotId, count })
    // A failed read counts as 0, which also ends the loader on the page.
    listMemoriesForScope(copilotId ? copilotScope(copilotId) : GLOBAL_SCOPE).then(
      memories => show(memories.length),
      () => show(0),
    )
    return () => {
      isAsked = false
    }
  }, [copilotId])
  return counted?.copilotId === copilotId ? counted?.count : undefined
}

export function MemorySummary({ chat }: { chat: PanelChat }) {
  const { scope, copilot } = useChatMemory(chat)
  // A hook can't be skipped, so the global memories are read for the scope none as well, and the
  // count is then not shown.
  const count = useMemoryCount(scope === 'copilot' ? copilot?.id : undefined)
  return scope === 'none' ? null : <Count value={count} />
}

const SCOPE_LABELS: Record<Scope, PlainTextKey> = { copilot: 'Copilot Memory', global: 'Global Memory', none: 'Off' }

export function MemoryTag({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { scope } = useChatMemory(chat)
  return <Tag color={scope === 'none' ? 'parlane-tertiary' : undefined}>{t(SCOPE_LABELS[scope])}</Tag>
}

/** Memories of a copilot are looked after in the copilot's own dialog, to which the page leads. */
export function MemorySettingsGate({ chat, children }: { chat: PanelChat; children: ReactNode }) {
  const { scope, own } = useChatMemory(chat)
  // Both parts are needed: a copilot that is not among the user's own has no dialog to open here,
  // so the way to the settings stays.
  return scope === 'copilot' && own ? null : children
}

export function MemoryPage({ chat }: { chat: PanelChat }) {
  const t = useTranslate()
  const { copilot, own, addOrUpdate, scope, isGlobalOn, isCopilotOn, setCopilotOn } = useChatMemory(chat)
  // With both switches off this still counts the global memories, so people see what is saved
  // while it is not in use.
  const count = useMemoryCount(scope === 'copilot' ? copilot?.id : undefined)
  const track = (isOn: boolean) => {
    const { model, status } = chat
    trackingEvent('memory_click', isOn ? 'on' : 'off', { ...model, ...status })
  }
  const manage = () => {
    // The dialog edits the whole copilot, not just its id and name, so it needs own. In the other
    // cases the settings page opens.
    if (scope !== 'copilot' || !own) return leaveForSettings(chat, '/agent')
    chat.close()
    void openDialog('copilot-settings', { copilot: own, mode: 'edit', onSave: addOrUpdate })
  }
  // The global switch is left out while copilot memory is on, since it would not change what this
  // chat reads.
  return (
    <>
      {copilot && <p className="truncate px-2 pt-1 font-semibold">{copilot.name}</p>}
      <SwitchRow
        label={t('Copilot Memory')}
        text={
          copilot
            ? t('All chats with this Copilot use its shared memory when on, or follow Global Memory when off.')
            : t('You must create a copilot and use it in a conversation to use Copilot Memory.')
        }
        checked={isCopilotOn}
        disabled={!copilot}
        onChange={isOn => {
          track(isOn)
          if (copilot) void setCopilotOn(copilot, isOn)
        }}
      />
      {!isCopilotOn && (
        <SwitchRow
          label={t('Global Memory')}
          text={t("Shared by chats that don't use Copilot Memory.")}
          checked={isGlobalOn}
          onChange={isOn => {
            track(isOn)
            setSettings({ memoryEnabled: isOn })
          }}
        />
      )}
      <Divider my={4} />
      <div className="flex flex-wrap items-center justify-between gap-1 ps-2 text-xs text-tint-tertiary">
        {count === undefined && <Loader size={14} />}
        {count === 0 && t('No memories saved yet.')}
        {count ? t('{{count}} saved', { count }) : null}
        <Button size="compact-sm" variant="subtle" onClick={manage}>
          {t('Manage memories')}
        </Button>
      </div>
    </>
  )
}
