/*
 * Gives components the web search settings and a way to change some of them.
 */
import type { WebSearchSettings } from '../../../../shared/settings/settings'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'

export const useWebSearchSettings = () => useSettingsStore(({ extension }) => extension.webSearch)

/**
 * Merges at both levels: changing one key keeps the other keys and all other extensions.
 */
export function changeWebSearch(change: Partial<WebSearchSettings>): void {
  rendererApplication.settings.updateSettings(({ extension }) => ({
    extension: { ...extension, webSearch: { ...extension.webSearch, ...change } },
  }))
}
