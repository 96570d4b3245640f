/*
 * Gives the default model for somebody's first chat, or undefined where that does not apply.
 * Sign-in, key and the list of models make up canBeAsked; once it holds, an effect looks up
 * whether a first chat has already succeeded. Until the first answer is there, the result is
 * undefined.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { getHasCompletedFirstSuccessfulChat } from '../../../engine/sessions/first-successful-chat'
import { authInfoStore } from '../../../models/hosted/auth-info'
import { HOSTED_PROVIDER_ID, useParlaneAIModels } from '../../../models/hosted/use-parlane-ai-models'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import type { ChosenModel } from '../input/work-mode/model-tool-capability'

const FIRST_CHAT_DEFAULT_MODEL: ChosenModel = { provider: HOSTED_PROVIDER_ID, modelId: 'parlaneai-3.5' }

/** Who has signed in and never had an answer begins with a model that needs nothing else. */
export function useFirstChatModel(): ChosenModel | undefined {
  const isSignedIn = useStore(authInfoStore, ({ getTokens }) => getTokens() !== undefined)
  const hasKey = useSettingsStore(settings => !!settings.serviceKey)
  const { parlaneAIModels } = useParlaneAIModels()
  const isOffered = parlaneAIModels.some(({ modelId }) => modelId === FIRST_CHAT_DEFAULT_MODEL.modelId)
  const canBeAsked = isSignedIn && hasKey && isOffered
  const [isNew, setNew] = useState(false)
  useEffect(() => {
    if (!canBeAsked) return
    let isGone = false
    getHasCompletedFirstSuccessfulChat().then(hasCompleted => {
      if (!isGone) setNew(!hasCompleted)
    })
    // An answer that comes after unmounting, or after canBeAsked has changed, is dropped.
    return () => {
      isGone = true
    }
  }, [canBeAsked])
  // canBeAsked is asked again here because isNew keeps its last answer, for instance after signing
  // out.
  return canBeAsked && isNew ? FIRST_CHAT_DEFAULT_MODEL : undefined
}
