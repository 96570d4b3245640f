import { LANGUAGES, type Language } from '../../shared/settings/languages'

/** The interface language for a locale of the system, such as "pt-BR" or "zh_TW". */
export function parseLocale(locale: string): Language {
  const [language, region] = locale.split(/[-_.]/)
  if (language === 'zh') return (region ? chineseScripts.get(region) : 'zh-Hans') ?? 'en'
  return LANGUAGES.find(code => code.split('-')[0] === language) ?? 'en'
}

/** The script that a locale names, or that its region writes. */
const chineseScripts = new Map<string, Language>([
  ['Hans', 'zh-Hans'],
  ['CN', 'zh-Hans'],
  ['Hant', 'zh-Hant'],
  ['HK', 'zh-Hant'],
  ['TW', 'zh-Hant'],
])
