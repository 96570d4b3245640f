import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { Language } from '../../../../shared/settings/languages'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { platform } from '../../../platform/desktop/platform'
import { setSettings } from '../../../platform/settings/current-settings'
import { registerSettingsNavigation } from '../../../platform/ui-state/settings-navigation'
import { toastActions } from '../../../platform/ui-state/toasts'
import { uiStore } from '../../../platform/ui-state/ui-store'
import { ErrorBoundary } from '../../render/frame/error-boundary'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { Toasts } from './toasts'
import { useSidebarWidth } from './use-sidebar-width'
import { useSystemLanguageWhenInit } from './use-system-language-when-init'

function stopTime() {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
}

test('a notice goes by itself, but not from under the pointer, and with a click elsewhere', async () => {
  stopTime()
  showOnPage(
    <>
      <button type="button">Elsewhere</button>
      <Toasts />
    </>,
  )
  toastActions.add('Brief')
  toastActions.add('Read at leisure')
  const read = page.getByText('Read at leisure')
  await read.hover()
  vi.advanceTimersByTime(2999)
  await expect.element(page.getByText('Brief')).toBeVisible()
  vi.advanceTimersByTime(1)
  await expect.element(page.getByText('Brief')).not.toBeInTheDocument()
  await expect.element(read).toBeVisible()
  await page.getByRole('button', { name: 'Elsewhere' }).click()
  await expect.element(read).not.toBeInTheDocument()
})

test('the button of a notice opens its settings page and acts; a failure of that leaves no notice behind', async () => {
  const done: string[] = []
  registerSettingsNavigation(path => void done.push(`settings ${path}`))
  showOnPage(<Toasts />)
  const onClick = () => {
    done.push('clicked')
    throw new Error('no')
  }
  toastActions.add('Too many chats', undefined, { label: 'Clean up', settingsPath: '/archive', onClick })
  await expect.element(page.getByText('Too many chats')).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])
  await page.getByRole('button', { name: 'Clean up' }).click()
  expect(done).toEqual(['settings /archive', 'clicked'])
  await expect.element(page.getByText('Too many chats')).not.toBeInTheDocument()
})

let isBroken = true

function Part() {
  if (isBroken) throw 'Out of ink'
  return <p>Well drawn</p>
}

test('a failed part can be drawn again, and another page starts without the failure', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const onError = vi.fn()
  const draw = (path: string) => (
    <ErrorBoundary name="part" resetKey={path} onError={onError}>
      <Part />
    </ErrorBoundary>
  )
  const screen = showOnPage(draw('/a'))
  await expect.element(page.getByText('Something went wrong!')).toBeVisible()
  expect(onError).toHaveBeenCalledWith(new Error('Out of ink'))
  await page.getByRole('button', { name: 'Show Error' }).click()
  await expect.element(page.getByText('Error: Out of ink', { exact: true })).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])

  isBroken = false
  await page.getByRole('button', { name: 'Try Again' }).click()
  await expect.element(page.getByText('Well drawn')).toBeVisible()

  isBroken = true
  screen.draw(draw('/b'))
  await expect.element(page.getByText('Something went wrong!')).toBeVisible()
  isBroken = false
  screen.draw(draw('/c'))
  await expect.element(page.getByText('Well drawn')).toBeVisible()
})

function SidebarWidth() {
  return <p>{useSidebarWidth()} pixels</p>
}

test('the sidebar is as wide as suits the window, until somebody drags it', async () => {
  showOnPage(<SidebarWidth />)
  for (const [width, expected] of [
    [1536, 280],
    [1300, 240],
    [900, 220],
    [640, 200],
    [400, 240],
  ] as const) {
    await page.viewport(width, 600)
    await expect.element(page.getByText(`${expected} pixels`)).toBeVisible()
  }
  uiStore.getState().setSidebarWidth(333)
  await expect.element(page.getByText('333 pixels')).toBeVisible()
  uiStore.getState().setSidebarWidth(null)
})

function NewInstallation() {
  useSystemLanguageWhenInit()
  return <p>Hello</p>
}

test.each([
  ['the language of the system', undefined, 'fr'],
  ['the one that somebody chose meanwhile', 'de', 'de'],
] as const)('a new installation speaks %s', async (_, chosen, spoken) => {
  stopTime()
  setRendererApplication(createTestApplication())
  let answer = (_language: Language) => {}
  const getLocale = vi.spyOn(platform, 'getLocale').mockImplementation(
    () =>
      new Promise(resolve => {
        answer = resolve
      }),
  )
  showOnPage(<NewInstallation />)
  await expect.element(page.getByText('Hello')).toBeVisible()
  vi.advanceTimersByTime(2000)
  expect(getLocale).toHaveBeenCalled()
  if (chosen) setSettings({ language: chosen, languageInited: true })
  answer('fr')
  await expect
    .poll(() => rendererApplication.settings.getSettings())
    .toMatchObject({ language: spoken, languageInited: true })
})
