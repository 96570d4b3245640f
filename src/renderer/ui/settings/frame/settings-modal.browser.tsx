import { createMemoryHistory, createRootRoute, createRouter, RouterProvider } from '@tanstack/react-router'
import { expect, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { setRendererApplication } from '../../../platform/application'
import { showOnPage } from '../../render/theme/test-page'
import { settingsModalHistory } from './modal-router'
import { openSettings } from './open-settings'
import { SettingsModal } from './settings-modal'

test('what a link asks for reaches its section each time somebody follows it, and never by itself', async () => {
  setRendererApplication(createTestApplication())
  await page.viewport(1000, 700)
  const router = createRouter({
    routeTree: createRootRoute({ component: SettingsModal }),
    history: createMemoryHistory({ initialEntries: ['/?settings=provider'] }),
  })
  showOnPage(<RouterProvider router={router} />)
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
