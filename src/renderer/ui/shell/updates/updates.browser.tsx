/*
 * Plays the main process to the update listeners and watches the real stores and the dialog
 * respond. The hook catches each updater callback in `tell`, and a test calls them in the order in
 * which news would come. Checks and installations are replaced one by one in the tests, so that
 * each decides whether they succeed.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../application/test-application'
import { rendererApplication, setRendererApplication } from '../../../platform/application'
import { useDbSchemaGuardStore } from '../../../platform/databases/schema-guard'
import { platform } from '../../../platform/desktop/platform'
import { findAccessibilityFaults, showOnPage } from '../../render/theme/test-page'
import { DbSchemaGuardDialog } from './db-schema-guard-dialog'
import { checkForUpdateNow, initUpdateListeners } from './update-listeners'
import { useUpdateStore } from './update-store'

/**
 * Stands outside the hook because initUpdateListeners does its work just once: the callbacks
 * caught before the first test serve the later ones too.
 */
const tell: Record<string, (news?: any) => void> = {}
const read = () => useUpdateStore.getState()

beforeEach(async () => {
  setRendererApplication(createTestApplication({ settings: { __version: 6, language: 'en' } }))
  await rendererApplication.bootstrap()
  // Both stores outlive a test, so each test has to begin from their initial state.
  useUpdateStore.setState(useUpdateStore.getInitialState())
  useDbSchemaGuardStore.setState(useDbSchemaGuardStore.getInitialState())
  for (const name of ['Checking', 'Available', 'NotAvailable', 'Progress', 'Downloaded', 'Error'] as const) {
    vi.spyOn(platform, `onUpdater${name}`).mockImplementation((listener: any) => {
      tell[name] = listener
      return () => {}
    })
  }
  // Must follow the spies, or the callbacks would go to the real platform and `tell` would stay
  // empty.
  initUpdateListeners()
  vi.spyOn(platform, 'openLink').mockResolvedValue()
})

test('a database of a newer version blocks everything, and leads step by step to the version that can read it', async () => {
  vi.spyOn(platform, 'checkForUpdate').mockResolvedValue({ started: true })
  const install = vi.spyOn(platform, 'installUpdate').mockRejectedValue(new Error('There is no updater'))
  showOnPage(<DbSchemaGuardDialog />)
  const guard = useDbSchemaGuardStore.getState()
  guard.reportUpgradeBlocked('chats')
  await expect.element(page.getByText('Waiting for other Parlane windows')).toBeVisible()
  // This notice takes the place of the blocked one, because useNotice asks for a database that is
  // too new first.
  guard.reportSchemaTooNew('chats')
  await expect.element(page.getByText('created by a newer version of Parlane').first()).toBeVisible()
  expect(await findAccessibilityFaults()).toEqual([])

  await page.getByRole('button', { name: 'Check Update' }).click()
  // A check that has started leaves the status at 'checking', which keeps the button disabled
  // until news comes or the wait runs out.
  await expect.element(page.getByRole('button', { name: 'Checking...' })).toBeDisabled()
  tell.Available?.({ version: '2.0' })
  tell.Progress?.({ percent: 40 })
  await expect.element(page.getByRole('progressbar')).toHaveAttribute('aria-valuenow', '40')
  tell.Downloaded?.({ version: '2.0' })
  await page.getByRole('button', { name: 'Restart & Update' }).click()
  expect(install).toHaveBeenCalledOnce()
  await expect.element(page.getByText('Update failed')).toBeVisible()
  // The failed installation changes only status and error, so what is known of the download
  // remains.
  expect(read()).toMatchObject({ version: '2.0', progress: 100 })
  // The dialog's onClose does nothing, so Escape must leave it open.
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  await expect.element(page.getByRole('dialog')).toBeVisible()
})

test('where nobody looks for updates, the site of the maker opens', async () => {
  vi.spyOn(platform, 'checkForUpdate').mockRejectedValue(new Error('No channel'))
  showOnPage(<DbSchemaGuardDialog />)
  useDbSchemaGuardStore.getState().reportSchemaTooNew('chats')
  await page.getByRole('button', { name: 'Check Update' }).click()
  // Polls, because the link opens only after the rejected check has been dealt with. Only the end
  // of the address is compared, as the environment can move its origin.
  await expect.poll(() => vi.mocked(platform.openLink).mock.calls[0]?.[0]).toContain('/check_update/en')
  expect(read().status).toBe('idle')
})

test('an answer that comes late changes nothing that has come since', async () => {
  vi.useFakeTimers()
  try {
    // Nobody has asked yet, so this news must not show up as 'up-to-date'.
    tell.NotAvailable?.()
    expect(read().status).toBe('idle')
    vi.spyOn(platform, 'checkForUpdate').mockResolvedValue({ started: true })
    await checkForUpdateNow()
    tell.NotAvailable?.()
    vi.advanceTimersByTime(2000)
    expect(read().status).toBe('up-to-date')
    // The second check starts 2000 ms into the 3000 ms that 'up-to-date' stays, and its own wait
    // replaces that timer. After 29,000 ms it is still 'checking', and at 30,000 ms it falls back
    // to 'idle'.
    await checkForUpdateNow()
    vi.advanceTimersByTime(29_000)
    expect(read().status).toBe('checking')
    vi.advanceTimersByTime(1000)
    expect(read().status).toBe('idle')
  } finally {
    // Real time returns even when an expectation fails, since other tests wait for elements and
    // would hang on a frozen clock.
    vi.useRealTimers()
  }
})

test('a notice that people have closed comes back for another version alone', () => {
  tell.Available?.({ version: '2.0' })
  read().dismiss()
  tell.Downloaded?.({ version: '2.0' })
  expect(read().dismissedVersion).toBe('2.0')
  // The dismissed version was 2.0, so 2.1 clears it, while the download of 2.0 above kept it.
  tell.Available?.({ version: '2.1' })
  expect(read().dismissedVersion).toBeNull()
})
