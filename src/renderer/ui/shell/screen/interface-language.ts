/*
 * Applies the language of the settings to the page and its translations. The effect runs on mount
 * and whenever the language changes, and does not wait until the translations have switched.
 */
import { useEffect } from 'react'
import type { Language } from '../../../../shared/settings/languages'
import { translationInstance } from '../../../locales/i18n'
import { useLanguage } from '../../../platform/settings/current-settings'

export async function switchInterfaceLanguage(language: Language): Promise<void> {
  document.documentElement.lang = language // Fonts and screen readers go by it.
  await translationInstance.changeLanguage(language)
}

/** Follows the settings. */
export function useI18nEffect(): void {
  const language = useLanguage()
  useEffect(() => {
    void switchInterfaceLanguage(language)
  }, [language])
}
