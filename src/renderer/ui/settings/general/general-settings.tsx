import { LANGUAGES, languageNameMap } from '../../../../shared/settings/languages'
import { Theme } from '../../../../shared/settings/settings'
import { useTranslate } from '../../../locales/translate'
import { setSettings, useLanguage, useTheme } from '../../../platform/settings/current-settings'
import { AdaptiveSelect } from '../../render/components/adaptive-select'

export function GeneralSettings() {
  const t = useTranslate()
  return (
    <div className="flex flex-col gap-6">
      <h2 className="text-xl font-semibold">{t('General Settings')}</h2>
      <section className="flex flex-col gap-4">
        <h3 className="font-semibold">{t('Display Settings')}</h3>
        <LanguageSelect />
        <ThemeSelect />
      </section>
    </div>
  )
}

const languages = LANGUAGES.map(value => ({ value, label: languageNameMap[value] }))

function LanguageSelect() {
  const t = useTranslate()
  const choose = (value: string | null) => {
    const language = LANGUAGES.find(known => known === value)
    // The system's language has no say any more.
    if (language) setSettings({ language, languageInited: true })
  }
  return (
    <AdaptiveSelect
      label={t('Language')}
      className="max-w-xs"
      data={languages}
      value={useLanguage()}
      onChange={choose}
    />
  )
}

function ThemeSelect() {
  const t = useTranslate()
  const themes = [
    { value: String(Theme.System), label: t('Follow System') },
    { value: String(Theme.Light), label: t('Light Mode') },
    { value: String(Theme.Dark), label: t('Dark Mode') },
  ]
  const choose = (value: string | null) => {
    const theme = Object.values(Theme).find(known => String(known) === value)
    if (theme !== undefined) setSettings({ theme })
  }
  return (
    <AdaptiveSelect
      label={t('Theme')}
      className="max-w-xs"
      data={themes}
      value={String(useTheme())}
      onChange={choose}
    />
  )
}
