import { LANGUAGES, languageNameMap } from '../../../../shared/settings/languages'
import { Theme } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { setSettings, useLanguage, useTheme } from '../../../platform/settings/current-settings'
import { AdaptiveSelect } from '../../render/components/adaptive-select'

export function GeneralSettings() {
  const t = useTranslate()
  const themes = [
    { value: String(Theme.System), label: t('Follow System') },
    { value: String(Theme.Light), label: t('Light Mode') },
    { value: String(Theme.Dark), label: t('Dark Mode') },
  ]
  return (
    <div className="flex flex-col gap-4 p-4">
      <AdaptiveSelect
        label={t('Language')}
        data={LANGUAGES.map(value => ({ value, label: languageNameMap[value] }))}
        value={useLanguage()}
        onChange={value => setSettings({ language: LANGUAGES.find(language => language === value) })}
      />
      <AdaptiveSelect
        label={t('Theme')}
        data={themes}
        value={String(useTheme())}
        onChange={value => setSettings({ theme: Object.values(Theme).find(theme => String(theme) === value) })}
      />
    </div>
  )
}
