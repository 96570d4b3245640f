// The settings of the running program, for screens and for everything else that needs them.
import { useStore } from 'zustand'
import type { DocumentParserConfig } from '../../../shared/settings/settings'
import type { SettingsService } from '../../core/settings/settings-service'
import type { SettingsAction } from '../../core/settings/settings-update'
import { getDefaultDocumentParser } from '../../core/settings/stored-settings'
import { rendererApplication } from '../application'
import { platform } from '../desktop/platform'
import { mergeProviderSettings, type ProviderChange } from './provider-settings'
import type { SettingsState, SettingsStore } from './settings-store'

declare module '../application' {
  interface RendererApplication {
    settings: SettingsService
    settingsStore: SettingsStore
  }
}

/** Draws a screen again only when the chosen part changes. */
export function useSettingsStore<Part>(select: (state: SettingsState) => Part): Part {
  return useStore(rendererApplication.settingsStore, select)
}

export const useLanguage = () => useSettingsStore(state => state.language)
export const useTheme = () => useSettingsStore(state => state.theme)
export const useMcpSettings = () => useSettingsStore(state => state.mcp)

export const getLanguage = () => rendererApplication.settings.getSettings().language

/** Throws when the result would be invalid. */
export function setSettings(action: SettingsAction): void {
  rendererApplication.settingsStore.getState().setSettings(action)
}

export function useProviderSettings(provider: string) {
  return {
    providerSettings: useSettingsStore(state => state.providers?.[provider]),
    setProviderSettings: (change: ProviderChange) =>
      rendererApplication.settings.updateSettings(settings => mergeProviderSettings(settings, provider, change)),
  }
}

/** What reads the files of chats. Only a main process offers a choice. */
export function getDocumentParser(): DocumentParserConfig {
  const { documentParser } = rendererApplication.settings.getSettings().extension
  return (platform.isDesktopLike && documentParser) || getDefaultDocumentParser(platform.isDesktopLike)
}
