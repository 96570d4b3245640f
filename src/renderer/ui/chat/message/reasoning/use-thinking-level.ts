/*
 * Finds the thinking level of one chat and model, and stores a new one. Stored options come from
 * the session, or from the UI store while the chat is still new, and are turned into a level for
 * the model and its API style. A choice for an existing chat is shown at once and held locally
 * until its update settles; after that the stored value speaks again, which also undoes a choice
 * that failed to store.
 */
import { useCallback, useMemo, useState } from 'react'
import type { ReasoningModel } from '../../../../../shared/models/reasoning/api-style'
import {
  getReasoningControlLevel,
  getReasoningProviderOptions,
  type ReasoningControlLevel,
} from '../../../../../shared/models/reasoning/levels'
import {
  getReasoningOptionsModelKey,
  resolveReasoningProviderOptions,
  setReasoningProviderOptionsForModel,
} from '../../../../../shared/models/reasoning/stored-options'
import {
  findProvider,
  getModelConfig,
  withReasoningApiStyle,
} from '../../../../../shared/models/registry/model-settings'
import type { SessionSettings } from '../../../../../shared/settings/session-settings'
import { rendererApplication } from '../../../../platform/application'
import { useSessionPart } from '../../../../platform/session-cache/use-session-part'
import { useSettingsStore } from '../../../../platform/settings/current-settings'
import { NEW_SESSION, uiStore, useUIStore } from '../../../../platform/ui-state/ui-store'

type StoredOptions = Pick<SessionSettings, 'providerOptionsByModel'>

/**
 * How much a model is to think in one chat. The choice belongs to the chat and the model; that of a chat which does not
 * exist yet goes along when it is made.
 */
export function useThinkingLevel(sessionId: string, provider: string, modelId: string) {
  const model = useReasoningModel(provider, modelId)
  const isNew = sessionId === NEW_SESSION
  // Both sources are read on each render because hooks can't be conditional; a new chat passes
  // undefined in place of an id.
  const ofChat = useSessionPart(isNew ? undefined : sessionId, session => session.settings?.providerOptionsByModel)
  const ofNewChat = useUIStore(ui => ui.newSessionState.providerOptionsByModel)
  const stored = resolveReasoningProviderOptions(
    { providerOptionsByModel: isNew ? ofNewChat : ofChat },
    provider,
    modelId,
  )

  /** Shown until it is stored. */
  const [chosen, setChosen] = useState<{ level: ReasoningControlLevel; modelKey: string }>()
  const modelKey = getReasoningOptionsModelKey(provider, modelId)
  // A pending choice counts only for the model it was made for, so switching models meanwhile
  // doesn't carry it over.
  const isChosen = chosen?.modelKey === modelKey

  const chooseLevel = useCallback(
    async (level: ReasoningControlLevel) => {
      // Works on the settings handed in at the time of the update, not on those last rendered, so
      // that a change made in between is kept.
      const change = (settings: StoredOptions | undefined) => {
        const current = resolveReasoningProviderOptions(settings, provider, modelId)
        const options = getReasoningProviderOptions(provider, model, level, current)
        return setReasoningProviderOptionsForModel(settings, provider, modelId, options)
      }
      // The UI store changes synchronously, so no pending choice is needed here.
      if (isNew) {
        uiStore.getState().setNewSessionState(state => {
          return { ...state, providerOptionsByModel: change(state).providerOptionsByModel }
        })
        return
      }
      // The object's identity marks this very choice. If a second one is made before the first is
      // stored, the first finds another object in place when it ends and leaves it alone. An error
      // still reaches the caller, as there is no catch.
      const choice = { level, modelKey }
      setChosen(choice)
      try {
        await rendererApplication.sessions.updateSession(sessionId, ({ settings }) => {
          return { settings: { ...settings, ...change(settings) } }
        })
      } finally {
        setChosen(latest => (latest === choice ? undefined : latest))
      }
    },
    [sessionId, isNew, provider, modelId, model, modelKey],
  )
  return { model, level: isChosen ? chosen.level : getReasoningControlLevel(provider, model, stored), chooseLevel }
}

/** With the format in which it is asked: that decides what can be said about thinking. */
function useReasoningModel(provider: string, modelId: string): ReasoningModel {
  const apiStyle = useSettingsStore(settings => {
    const { type } = findProvider(provider, settings) ?? {}
    return withReasoningApiStyle(getModelConfig({ modelId }, settings, provider), type, provider).apiStyle
  })
  // Keeps the same object while id and style are unchanged; otherwise chooseLevel would be a new
  // function on each render.
  return useMemo(() => ({ modelId, apiStyle }), [modelId, apiStyle])
}
