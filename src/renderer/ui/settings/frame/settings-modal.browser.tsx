import { createMemoryHistory, createRootRoute, createRouter, RouterProvider, useRouter } from '@tanstack/react-router'
import { type ReactNode, useState } from 'react'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { setRendererApplication } from '../../../platform/application'
import { AdaptiveModal } from '../../render/components/adaptive-modal'
import { showOnPage } from '../../render/theme/test-page'
import { settingsModalHistory } from './modal-router'
import { openSettings } from './open-settings'
import { SettingsModal } from './settings-modal'

function ScreenWithDialog() {
  const router = useRouter()
  const [isOpen, setOpen] = useState(false)
  return (
    <>
      <SettingsModal />
      <button type="button" onClick={() => setOpen(true)}>
        Publish
      </button>
      {isOpen && (
        <AdaptiveModal opened title="Publish" onClose={() => setOpen(false)}>
          <button type="button" onClick={() => openSettings(router, '/general')}>
            Sign in
          </button>
        </AdaptiveModal>
      )}
    </>
  )
}

const showWithSettings = (address: string, component: () => ReactNode) => {
  setRendererApplication(createTestApplication())
  const router = createRouter({
    routeTree: createRootRoute({ component }),
    history: createMemoryHistory({ initialEntries: [address] }),
  })
  showOnPage(<RouterProvider router={router} />)
  return router
}

test('what a link asks for reaches its section each time somebody follows it, and never by itself', async () => {
  await page.viewport(1000, 700)
  const router = showWithSettings('/?settings=provider', SettingsModal)
  const link = '/general?install=a%2Bb%3D%3D'
  const section = page.getByRole('heading', { name: 'General Settings' })
  const errand = () => settingsModalHistory.location.search

  openSettings(router, link)
  await expect.element(section).toBeVisible()
  expect(errand()).toBe('?install=a%2Bb%3D%3D')
  expect(router.latestLocation.search).toEqual({ settings: '/settings/general' })

  await page.getByRole('button', { name: 'Model Provider' }).click()
  await expect.element(section).not.toBeInTheDocument()
  openSettings(router, link)
  await expect.element(section).toBeVisible()
  expect(errand()).toBe('?install=a%2Bb%3D%3D')

  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await router.navigate({ to: '/', search: { settings: '/settings/general' } as never })
  await expect.element(section).toBeVisible()
  expect(errand()).toBe('')
})

test('the section of a deeper page leads to its beginning', async () => {
  await page.viewport(1000, 700)
  showWithSettings('/?settings=provider/openai', SettingsModal)
  await expect.element(page.getByRole('heading', { name: 'OpenAI' })).toBeVisible()
  await page.getByRole('button', { name: 'Model Provider' }).click()
  await expect.poll(() => settingsModalHistory.location.pathname).toBe('/settings/provider')
})

test.each([400, 1000])('whoever comes from a dialog finds it again below the settings, %i wide', async width => {
  await page.viewport(width, 700)
  showWithSettings('/', ScreenWithDialog)
  await page.getByRole('button', { name: 'Publish' }).click()
  const signIn = page.getByRole('button', { name: 'Sign in' })
  await signIn.click()
  await page.getByRole('heading', { name: 'General Settings' }).click() // Nothing covers it.
  await userEvent.keyboard('{Escape}')
  await signIn.click()
  await expect.element(page.getByRole('heading', { name: 'General Settings' })).toBeVisible()
})
