/*
 * Shows a notice that points to the desktop app, with a button for the download page and one to
 * dismiss it. The dismissal is written to the settings and read from the same store, so closing
 * hides the notice at once. The platform isn't checked here, so whoever renders this decides where
 * it appears.
 */
import { Button, CloseButton } from '@mantine/core'
import { IconDeviceDesktop } from '@tabler/icons-react'
import { useLocation } from '@tanstack/react-router'
import { addresses } from '../../../../shared/addresses'
import { useTranslate } from '../../../locales/translate'
import { platform } from '../../../platform/desktop/platform'
import { setSettings, useLanguage, useSettingsStore } from '../../../platform/settings/current-settings'

/** Tells people in a plain browser what it can't do for them, until they have read it. */
export function DesktopDownloadReminder() {
  const t = useTranslate()
  const language = useLanguage()
  const isRead = useSettingsStore(settings => settings.parlaneAIDesktopPromptDismissed)
  const isInSettings = useLocation({
    // Settings can be open as a page of their own or through a search parameter on another page.
    // The parameter only has to be present; its value doesn't matter.
    select: ({ pathname, search }) => pathname.startsWith('/settings') || 'settings' in search,
  })
  // A dismissal lasts as long as the setting does, whereas open settings hide the notice only for
  // the time being. The check stands below the hooks, which have to run on each render.
  if (isRead || isInSettings) return null
  const page = `${addresses.siteOrigin}/redirect_app/homepage/${language}?utm_source=web&utm_content=floating_desktop_prompt#download`
  return (
    // Above the page: anywhere else it would lie over what people read or write.
    <aside className="flex items-start gap-3 border-line bg-background-raised p-3 max-sm:border-b sm:mb-2 sm:rounded-xl sm:border">
      <IconDeviceDesktop size={20} className="shrink-0" aria-hidden />
      <div className="flex flex-1 flex-wrap items-center justify-between gap-x-6 gap-y-2">
        <div className="flex-1 basis-80">
          <h2 className="font-semibold">{t('More advanced features are available in Parlane Desktop.')}</h2>
          <p className="text-xs whitespace-pre-line text-tint-secondary">
            {t(
              '1. Your chat history on web version can only be stored in the browser cache (unreliable - it may be cleaned by browser). \n2. MCP and Knowledge Base are currently supported on the desktop app only. ',
            )}
          </p>
        </div>
        <Button size="compact-sm" variant="default" onClick={() => void platform.openLink(page)}>
          {t('Download Desktop App')}
        </Button>
      </div>
      <CloseButton
        size="sm"
        aria-label={t('Close')}
        onClick={() => setSettings({ parlaneAIDesktopPromptDismissed: true })}
      />
    </aside>
  )
}
