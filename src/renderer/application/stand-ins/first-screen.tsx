// Stands in until the route tree and its screens are there.
import { ActionIcon, Button, Notification, Select, Text } from '@mantine/core'
import { IconMinus, IconSquare, IconX } from '@tabler/icons-react'
import { useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { LANGUAGES, languageNameMap } from '../../../shared/settings/languages'
import { Theme } from '../../../shared/settings/settings'
import { PlainChat } from '../../dev/plain-chat'
import { useTranslate } from '../../locales/translate'
import { rendererApplication } from '../../platform/application'
import { platform } from '../../platform/desktop/platform'
import { setSettings, useLanguage, useSettingsStore, useTheme } from '../../platform/settings/current-settings'
import { switchTheme } from '../../platform/ui-state/switch-theme'
import { useUIStore } from '../../platform/ui-state/ui-store'
import { ThemeProvider } from '../../ui/render/theme/theme-provider'
import { useI18nEffect } from '../../ui/shell/screen/interface-language'

/**
 * Sets the frame in which the other parts stand. The chosen theme may be to follow the system, so
 * the provider gets `realTheme` from the UI store instead of the setting. Arabic alone turns the
 * layout from right to left.
 */
export function FirstScreen() {
  const theme = useTheme()
  useI18nEffect()
  // Runs again whenever the chosen theme changes. The returned function ends the listener that
  // still holds the theme before; without it, a change of the system would apply an outdated
  // choice as well.
  useEffect(() => {
    void switchTheme(theme)
    return platform.onSystemThemeChange(() => void switchTheme(theme))
  }, [theme])
  return (
    <ThemeProvider
      colorScheme={useUIStore(ui => ui.realTheme)}
      dir={useLanguage() === 'ar' ? 'rtl' : 'ltr'}
      fontSize={useSettingsStore(settings => settings.fontSize)}
    >
      <div className="flex h-full flex-col">
        <TitleStrip />
        <main className="mx-auto flex w-full max-w-xl min-h-0 flex-1 flex-col gap-6 overflow-auto p-6">
          <Choices />
          <Chats />
          <PlainChat />
        </main>
        <Toasts />
      </div>
    </ThemeProvider>
  )
}

function TitleStrip() {
  const t = useTranslate()
  // The version is undefined until the platform has answered, and the strip shows an empty text
  // for so long.
  const { data: version } = useQuery({ queryKey: ['version'], queryFn: () => platform.getVersion() })
  // Asks for the state at each click instead of keeping it, since a window can also be maximized
  // by other means than this button.
  const toggleMaximized = async () => ((await platform.isMaximized()) ? platform.unmaximize() : platform.maximize())
  return (
    <header data-titlebar className="flex items-center gap-2 bg-background-frame py-1 ps-4 pe-2">
      <Text fw={600}>Parlane</Text>
      <Text c="parlane-tertiary">{version}</Text>
      <div data-controls className="ms-auto flex">
        <ActionIcon aria-label={t('Minimize')} onClick={() => platform.minimize()}>
          <IconMinus size={16} />
        </ActionIcon>
        <ActionIcon aria-label={t('Maximize')} onClick={toggleMaximized}>
          <IconSquare size={13} />
        </ActionIcon>
        <ActionIcon aria-label={t('Close')} onClick={() => platform.closeWindow()}>
          <IconX size={16} />
        </ActionIcon>
      </div>
    </header>
  )
}

function Choices() {
  const t = useTranslate()
  // The Select deals in strings, so the themes are turned into text here and for its `value`. On a
  // change the member with the same text is looked up, which gives back the real `Theme` value.
  const themes = [
    { value: String(Theme.System), label: t('Follow System') },
    { value: String(Theme.Light), label: t('Light Mode') },
    { value: String(Theme.Dark), label: t('Dark Mode') },
  ]
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <Select
        label={t('Theme')}
        data={themes}
        value={String(useTheme())}
        onChange={value => setSettings({ theme: Object.values(Theme).find(theme => String(theme) === value) })}
      />
      <Select
        label={t('Language')}
        data={LANGUAGES.map(value => ({ value, label: languageNameMap[value] }))}
        value={useLanguage()}
        onChange={value => setSettings({ language: LANGUAGES.find(language => language === value) })}
      />
    </div>
  )
}

function Chats() {
  const t = useTranslate()
  const { sessions, sessionHooks } = rendererApplication
  const { sessionMetaList: chats } = sessionHooks.useSessionList()
  // The number comes from the length of the list: with two chats in it, the next is "New Chat 3"
  // in the chosen language. Nothing is added to the list by hand here; the new chat shows up
  // through `useSessionList`.
  const addChat = () => sessions.createSession({ name: `${t('New Chat')} ${chats.length + 1}`, messages: [] })
  return (
    <section className="flex flex-col items-start gap-3">
      <Button onClick={addChat}>{t('New Chat')}</Button>
      <ul className="w-full">
        {chats.map(chat => (
          <li key={chat.id} className="border-b border-line py-2">
            {chat.name}
          </li>
        ))}
      </ul>
    </section>
  )
}

/**
 * The toasts live in the UI store, so code outside of React can add some. Closing one removes it
 * there by its id, and the changed list draws the rest again.
 */
function Toasts() {
  const toasts = useUIStore(ui => ui.toasts)
  const remove = useUIStore(ui => ui.removeToast)
  return (
    <div className="fixed end-4 top-16 flex w-80 flex-col gap-2">
      {toasts.map(({ id, content }) => (
        <Notification key={id} onClose={() => remove(id)}>
          {content}
        </Notification>
      ))}
    </div>
  )
}
