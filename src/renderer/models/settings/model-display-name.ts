/*
 * Finds the provider's record, picks the util for its kind and lets that build the text.
 */
import { getSystemProviders } from '../../../shared/providers/registry'
import type { SessionSettings } from '../../../shared/settings/session-settings'
import type { Settings } from '../../../shared/settings/settings'
import { getModelSettingUtil } from './model-setting-util'

/** The text that stays on a reply, whatever becomes of the provider's settings. */
export function getModelDisplayName(
  { provider = 'parlane-ai', modelId = '' }: Pick<SessionSettings, 'provider' | 'modelId'>,
  settings: Partial<Pick<Settings, 'providers' | 'customProviders'>>,
  sessionType: string,
): Promise<string> {
  // The user's own stand first, so they win over a system provider with the same id.
  const baseInfo = [...(settings.customProviders ?? []), ...getSystemProviders()].find(({ id }) => id === provider)
  // An id found nowhere gives no type; the util then takes its default, OpenAI, and the name
  // becomes "Custom API".
  const util = getModelSettingUtil(provider, baseInfo?.isCustom ? baseInfo.type : undefined)
  return util.getCurrentModelDisplayName(modelId, sessionType, settings.providers?.[provider], baseInfo)
}
