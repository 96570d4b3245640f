import { useEffect } from 'react'
import { rendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { getLogger } from '../../../platform/logging/logger'
import { setSettings } from '../../../platform/settings/current-settings'

const DELAY = 2000
const log = getLogger('system-language')

/** A new installation speaks the system's language, unless somebody has chosen another one by then. */
export function useSystemLanguageWhenInit(): void {
  useEffect(() => void setTimeout(speakSystemLanguage, DELAY), [])
}

async function speakSystemLanguage(): Promise<void> {
  const isInited = () => rendererApplication.settings.getSettings().languageInited
  if (isInited()) return
  const language = await platform.getLocale().catch(error => log.warn('The system names no language:', error))
  // Somebody may have chosen one meanwhile.
  setSettings({ languageInited: true, ...(language && !isInited() && { language }) })
}
