/*
 * Feeds the token menu of a message box. A draft's changes wait for a pause, become a user
 * message, and are counted together with the chat and the model; the counts go to the menu with
 * the window and the compaction state. Two requests come back from the menu: one writes the chat's
 * own setting, the other opens the dialog for compressing.
 */
import { memo, useEffect, useMemo, useState } from 'react'
import { isAutoCompactionEnabled } from '../../../../core/compaction/compaction-service'
import { getConfiguredContextWindow, getModelContextWindow } from '../../../../engine/context/context-window'
import { useContextTokens } from '../../../../engine/context/use-context-tokens'
import { useSessionSettings } from '../../../../engine/sessions/use-session-settings'
import { rendererApplication } from '../../../../platform/application'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { useIsCompacting } from '../../../../platform/ui-state/compaction-state'
import type { Draft } from '../../../../platform/ui-state/drafts'
import { NEW_SESSION } from '../../../../platform/ui-state/ui-store'
import { CompactionPromptDialog } from '../../conversation/compaction/compaction-prompt-dialog'
import { constructUserMessage } from '../../message/attachments/construct-user-message'
import { runAction } from '../../message/message-actions/run-action'
import { TokenUsageMenu } from './token-usage-menu'

/** A draft is counted after this time without a change, in milliseconds. */
const QUIET_TIME = 200

interface TokenUsageProps {
  sessionId: string
  draft: Draft
  /**
   * The memo below compares this by identity: a caller that builds a new object on each rendering
   * has the gauge drawn again each time.
   */
  model: { provider: string; modelId: string } | undefined
}

/**
 * What the next request will cost. It stands apart from the box, so that neither a key press nor a reply that grows draws
 * the other one again.
 */
export const TokenUsage = memo(({ sessionId, draft, model }: TokenUsageProps) => {
  // The id of a new chat names no stored session, so the hooks get undefined and the menu gets no
  // callbacks.
  const chatId = sessionId === NEW_SESSION ? undefined : sessionId
  const tokens = useContextTokens(chatId, model, useRestedMessage(draft))
  const { sessionSettings } = useSessionSettings(chatId)
  const autoCompactionEnabled = useSettingsStore(settings => isAutoCompactionEnabled(sessionSettings, settings))
  const contextWindow = useContextWindow(model)
  const isCompacting = useIsCompacting(sessionId)
  const [isCompressing, setCompressing] = useState(false)
  // Has to stay below the hooks, whose number may not change between two renderings.
  if (!tokens) return null
  return (
    <>
      <TokenUsageMenu
        {...tokens}
        contextWindow={contextWindow}
        maxContextMessageCount={sessionSettings.maxContextMessageCount}
        autoCompactionEnabled={autoCompactionEnabled}
        isCompacting={isCompacting}
        onAutoCompactionChange={chatId ? isEnabled => setAutoCompaction(chatId, isEnabled) : undefined}
        onCompressClick={chatId ? () => setCompressing(true) : undefined}
      />
      {chatId && (
        <CompactionPromptDialog sessionId={chatId} opened={isCompressing} onClose={() => setCompressing(false)} />
      )}
    </>
  )
})
TokenUsage.displayName = 'TokenUsage'

/**
 * Starts with the draft as it is, without a wait. After that each change restarts the timer:
 * changes at 0, 100 and 150 ms lead to one update at 350 ms, which reads the record as it is then.
 */
function useRestedMessage(draft: Draft) {
  const [{ text, pictureKeys, preprocessedFiles }, setContent] = useState(draft.record)
  useEffect(() => {
    let resting: ReturnType<typeof setTimeout>
    const stop = draft.subscribe(() => {
      clearTimeout(resting)
      resting = setTimeout(() => setContent(draft.record), QUIET_TIME)
    })
    return () => {
      stop()
      clearTimeout(resting)
    }
  }, [draft])
  // The message keeps its identity until one of the three parts changes, so other renderings don't
  // hand the counter a new one.
  return useMemo(
    () => constructUserMessage(undefined, text, pictureKeys, preprocessedFiles),
    [text, pictureKeys, preprocessedFiles],
  )
}

function useContextWindow(model: TokenUsageProps['model']): number | undefined {
  return useSettingsStore(settings => {
    if (!model) return undefined
    const { provider, modelId } = model
    // The configured value wins; the model's own is asked for only where that is null or
    // undefined.
    return getConfiguredContextWindow(settings, provider, modelId) ?? getModelContextWindow(modelId)
  })
}

function setAutoCompaction(sessionId: string, autoCompaction: boolean): void {
  // The updater spreads the settings it is given, so the chat's other settings survive the change.
  const change = runAction(() =>
    rendererApplication.sessions.updateSession(sessionId, ({ settings }) => ({
      settings: { ...settings, autoCompaction },
    })),
  )
  change()
}
