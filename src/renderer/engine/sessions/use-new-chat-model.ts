import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/shallow'
import { authInfoStore } from '../../models/hosted/auth-info'
import { rendererApplication } from '../../platform/application'
import { useSettingsStore } from '../../platform/settings/current-settings'
import { type ChosenModel, checkNewUser, chooseNewChatModel } from './new-chat-model'

/** False until it is known. */
export function useIsNewUser(): boolean {
  const isSignedIn = useStore(authInfoStore, ({ getTokens }) => getTokens() !== undefined)
  const [isNew, setNew] = useState(false)
  useEffect(() => {
    if (!isSignedIn) return
    let isGone = false
    checkNewUser().then(isNew => {
      if (!isGone) setNew(isNew)
    })
    return () => {
      isGone = true
    }
  }, [isSignedIn])
  return isSignedIn && isNew
}

/** `preset` is for a chat that has been given one before. */
export function useNewChatModel(isNewUser: boolean, preset?: ChosenModel): ChosenModel | undefined {
  const last = useStore(rendererApplication.lastUsedModelStore, ({ chat }) => chat)
  return useSettingsStore(useShallow(settings => chooseNewChatModel({ settings, last, isNewUser }, preset)))
}

/** The one that the chat has, else the one that it will go on with. */
export function useChatModel(provider: string | undefined, modelId: string | undefined): ChosenModel | undefined {
  const isNewUser = useIsNewUser()
  const last = useStore(rendererApplication.lastUsedModelStore, ({ chat }) => chat)
  return useSettingsStore(
    useShallow(settings =>
      provider && modelId ? { provider, modelId } : chooseNewChatModel({ settings, last, isNewUser }),
    ),
  )
}
