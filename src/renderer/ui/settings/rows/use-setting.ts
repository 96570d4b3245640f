/*
 * Gives a component one setting by its path, and a function to store it. Reading goes through the
 * settings store, writing through the settings of the application.
 */
import { readSetting, replaceSetting, type SettingValue } from '../../../core/settings/setting-path'
import { settingsTable, type TabledSetting } from '../../../core/settings/settings-table'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'

/** A setting as it is now, and what stores another value of it at once. */
export function useSetting<Path extends TabledSetting>(path: Path) {
  const value = useSettingsStore(state => readSetting(state, path))
  const store = (next: SettingValue<Path> | undefined) => {
    const row = settingsTable[path]
    const others = row.page && row.alsoStores
    // What the row stores besides is spread last, so it wins over a value of the same key. Both go
    // into one update, so nobody sees one without the other.
    rendererApplication.settings.updateSettings(settings => ({ ...replaceSetting(settings, path, next), ...others }))
  }
  return [value, store] as const
}
