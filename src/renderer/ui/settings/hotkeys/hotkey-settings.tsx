/*
 * Connects the shortcut table to the settings: it reads the shortcuts from the settings store and
 * hands each changed set to the application. It keeps no copy, so what the table shows is what the
 * store holds.
 */
import { useTranslate } from '../../../locales/translate'
import { rendererApplication } from '../../../platform/application'
import { useSettingsStore } from '../../../platform/settings/current-settings'
import { ShortcutConfig } from './shortcut-config'

export function HotkeySettings() {
  const t = useTranslate()
  const shortcuts = useSettingsStore(settings => settings.shortcuts)
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('Keyboard Shortcuts')}</h2>
      <ShortcutConfig
        shortcuts={shortcuts}
        setShortcuts={changed => rendererApplication.settings.updateSettings({ shortcuts: changed })}
      />
    </div>
  )
}
