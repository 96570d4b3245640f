/*
 * Tests the compaction notice in a real browser by writing the session's state directly, without
 * running a compaction. One test follows a run to its end and the timed disappearance of the
 * notice; the other checks each visible status for accessibility in both colour schemes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { createTestApplication } from '../../../../application/test-application'
import { setRendererApplication } from '../../../../platform/application'
import { dropCompactionUIState, setCompactionUIState } from '../../../../platform/ui-state/compaction-state'
import { findAccessibilityFaults, showOnPage } from '../../../render/theme/test-page'
import { CompactionStatusNotice } from './compaction-status-notice'

beforeEach(() => setRendererApplication(createTestApplication()))

// The state lives outside the component, so it would otherwise carry over into the next test.
afterEach(() => {
  vi.useRealTimers()
  dropCompactionUIState('chat')
})

test('the last written line of the summary is shown, and its end for a quarter of a minute', async () => {
  const onViewSummary = vi.fn()
  // Just the timeout functions are faked; other clocks, such as Date, keep running.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  showOnPage(<CompactionStatusNotice sessionId="chat" onViewSummary={onViewSummary} />)
  // The blank lines at the end must be skipped, so "Two" is what remains.
  setCompactionUIState('chat', { status: 'running', streamingText: 'One\nTwo\n \n\n' })
  await expect.element(page.getByText('Two')).toBeVisible()
  setCompactionUIState('chat', { status: 'completed', summaryMessageId: 'summary' })
  await expect.element(page.getByRole('button', { name: 'View' })).toBeVisible()
  // 14,900 ms is just short of the 15,000 ms limit; 200 more make 15,100 and pass it.
  vi.advanceTimersByTime(14_900)
  await expect.element(page.getByRole('button', { name: 'View' })).toBeVisible()
  vi.advanceTimersByTime(200)
  await expect.element(page.getByRole('button', { name: 'View' })).not.toBeInTheDocument()

  setCompactionUIState('chat', { status: 'completed', summaryMessageId: 'summary' })
  await page.getByRole('button', { name: 'View' }).click()
  expect(onViewSummary).toHaveBeenCalledWith('summary')
  await expect.element(page.getByRole('status')).not.toBeInTheDocument()
})

test.each(['light', 'dark'] as const)('nobody is shut out, %s', async colorScheme => {
  showOnPage(<CompactionStatusNotice sessionId="chat" />, { colorScheme })
  for (const status of ['running', 'completed', 'failed'] as const) {
    // The repeated words make an error of over 400 characters, so long text is checked as well.
    setCompactionUIState('chat', { status, streamingText: 'So far', error: `No connection. ${'Really. '.repeat(50)}` })
    await expect.element(page.getByRole(status === 'failed' ? 'alert' : 'status')).toBeVisible()
    expect(await findAccessibilityFaults()).toEqual([])
  }
})
