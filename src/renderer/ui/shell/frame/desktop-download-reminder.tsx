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
    select: ({ pathname, search }) => pathname.startsWith('/settings') || 'settings' in search,
  })
  if (isRead || isInSettings) return null
  const page = `${addresses.siteOrigin}/redirect_app/homepage/${language}?utm_source=web&utm_content=floating_desktop_prompt#download`
  return (
    // Below, it would lie over the message box.
    <aside className="fixed end-4 top-16 flex w-80 max-w-[calc(100vw-2rem)] flex-col items-start gap-2 rounded-lg border border-line bg-background-raised p-3 shadow-md">
      <div className="flex gap-2 self-stretch">
        <IconDeviceDesktop size={20} className="shrink-0" aria-hidden />
        <h2 className="flex-1 font-semibold text-balance">
          {t('More advanced features are available in Parlane Desktop.')}
        </h2>
        <CloseButton
          size="sm"
          aria-label={t('Close')}
          onClick={() => setSettings({ parlaneAIDesktopPromptDismissed: true })}
        />
      </div>
      <p className="text-xs whitespace-pre-line text-tint-secondary">
        {t(
          '1. Your chat history on web version can only be stored in the browser cache (unreliable - it may be cleaned by browser). \n2. MCP and Knowledge Base are currently supported on the desktop app only. ',
        )}
      </p>
      <Button size="compact-sm" onClick={() => void platform.openLink(page)}>
        {t('Download Desktop App')}
      </Button>
    </aside>
  )
}
