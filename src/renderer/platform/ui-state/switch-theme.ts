import { Theme } from '../../../shared/settings/settings'
import { platform } from '../desktop/platform'
import { type RealTheme, writeInitialTheme } from './initial-theme'
import { uiStore } from './ui-store'

let calls = 0

/** Puts the colours of a theme into effect, and tells the main process. */
export async function switchTheme(theme: Theme): Promise<void> {
  const call = ++calls
  const realTheme = await resolveTheme(theme)
  if (call !== calls) return // Another theme was chosen while the system was asked.
  uiStore.setState({ realTheme })
  writeInitialTheme(realTheme)
  await platform.switchTheme(realTheme)
}

async function resolveTheme(theme: Theme): Promise<RealTheme> {
  const isDark = theme === Theme.System ? await platform.shouldUseDarkColors() : theme === Theme.Dark
  return isDark ? 'dark' : 'light'
}
