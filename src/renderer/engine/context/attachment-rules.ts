// How the files of a chat go into its next request. Whoever counts has to count what is sent.
import { useEffect, useState } from 'react'
import { getModelConfig } from '../../../shared/models/registry/model-settings'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import { platform } from '../../platform/desktop/platform'
import { useSettingsStore } from '../../platform/settings/current-settings'
import type { AttachmentRules } from '../tokens/attachment-counts'

interface ChosenModel {
  provider?: string
  modelId?: string
}

type Chat = Pick<SessionSettings, 'agentMode'> | undefined

export function getAttachmentRules(chat: Chat, model: ChosenModel, settings: Settings): Required<AttachmentRules> {
  return combine(chat, canUseTools(model, settings))
}

/** Also asks whether there is a sandbox, where that matters. */
export function useAttachmentRules(chat: Chat, model: ChosenModel = {}): Required<AttachmentRules> {
  const isAgent = isInWorkMode(chat)
  const [, setAvailable] = useState(false) // draws again once it is known
  useEffect(() => {
    if (!isAgent) return
    platform.sandboxCheckAvailability().then(
      ({ available }) => setAvailable(available),
      () => {}, // nobody has a sandbox then
    )
  }, [isAgent])
  return combine(
    chat,
    useSettingsStore(settings => canUseTools(model, settings)),
  )
}

const combine = (chat: Chat, hasTools: boolean) => ({
  modelSupportToolUseForFile: hasTools,
  sandboxMode: hasTools && isInWorkMode(chat) && platform.isSandboxAvailable(),
})

const canUseTools = ({ provider = '', modelId }: ChosenModel, settings: Settings) =>
  getModelConfig({ modelId }, settings, provider).capabilities?.includes('tool_use') ?? false

const isInWorkMode = (chat: Chat) => chat?.agentMode?.value === 'on'
